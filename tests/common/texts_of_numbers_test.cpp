// texts_of_numbers_test.cpp: lengths, numbers, names and dates as texts.
#include <gtest/gtest.h>

#include "common/dates.h"
#include "common/lengths.h"
#include "common/lists.h"
#include "common/names.h"
#include "common/strings.h"

using namespace kdx;

// Pairs inputs with the exact results expected when lengths, numbers, designators, file names,
// times and dates are written, read or changed. A length is a whole number of units, 10,000 to the
// mil, so 125000 is written as 12.5mil. The last test sorts a linked list and walks it to check
// order and links.
TEST(Lengths, AreWrittenWithTheirUnitAndWithoutEmptyDecimals) {
  EXPECT_EQ(FormatMils(125000), "12.5mil");
  EXPECT_EQ(FormatMils(-125000), "-12.5mil");
  EXPECT_EQ(FormatMils(1), "0mil");
  // A ten-thousandth of a mil vanishes in the shown decimals, and the sign has to go with it, or
  // this would read -0mil.
  EXPECT_EQ(FormatMils(-1), "0mil");
  EXPECT_EQ(FormatMils(1000000), "100mil");
  EXPECT_EQ(FormatMm(10000), "0.0254mm");
  EXPECT_EQ(FormatMm(1000), "0.00254mm");
  EXPECT_EQ(FormatMm(MmToUnits(3.2) / textFileStep * textFileStep), "3.2mm") << "after a text file";
  EXPECT_EQ(FormatFineRealLengthIn(1.5, true), "0.00015mil");
  EXPECT_EQ(WithoutUnit(FormatMm(MmToUnits(2.54))), "2.54");
  EXPECT_EQ(UnitsToWholeMils(25000), 2);
  // Halves go to the even neighbour: 2.5 mil gives 2 and 3.5 mil gives 4.
  EXPECT_EQ(UnitsToWholeMils(35000), 4);
  EXPECT_EQ(WorldToScroll(999990000), 32767);
  EXPECT_EQ(ScrollToWorld(32767), 999990000);
}

TEST(Lengths, AreReadInTheirOwnUnitElseInTheDisplayUnit) {
  // displayInMil decides for a text without a unit, such as -1e1; a written unit wins and is
  // reported in inMil. Values beyond the range are held at 99,999 mil, as 1e99mil shows.
  struct {
    const char* text;
    bool displayInMil;
    Length value;
    bool inMil;
  } const cases[] = {
      {"25MIL", false, 250000, true},     {"1mm", true, 393701, false},          {"12.5 mil", false, 125000, true},
      {" 3", true, 30000, true},          {"-1e1", true, -100000, true},         {"10 mils", false, 100000, true},
      {"50 um", true, 19685, false},      {"0.2 毫米", true, 78740, false},      {"2 thou", false, 20000, true},
      {"5密耳", false, 50000, true},      {"0.1in", false, 1000000, true},       {"3µm", true, 1181, false},
      {"1e99mil", true, 999990000, true}, {"-1e99 mm", true, -999990000, false},
  };
  for (const auto& c : cases) {
    const auto length = ParseLength(c.text, c.displayInMil);
    ASSERT_TRUE(length) << c.text;
    EXPECT_EQ(length->value, c.value) << c.text;
    EXPECT_EQ(length->inMil, c.inMil) << c.text;
  }
  for (const char* text :
       {"", "abc", "12,5", "12.5m", "1x mil", "nan", "--1", "mil", "3 or so", "1 000 mil", "1 mil 2"})
    EXPECT_FALSE(ParseLength(text, true)) << text;
  EXPECT_FALSE(ParseRealLength("abc", false).value);
  EXPECT_FALSE(ParseRealLength("abc", false).inMil);
}

TEST(Numbers, MayBeTypedWithAComma) {
  // A single comma becomes a point unless it may separate thousands: 1,000 stays, while 0,125
  // can't be a grouped number. With a second comma or a point the text stays as it is.
  const struct {
    const char *typed, *read;
  } cases[] = {{"12,5 mil", "12.5 mil"}, {"0,125", "0.125"}, {",5", ".5"},           {"-1,25mm", "-1.25mm"},
               {"1,000", "1,000"},       {"1,2,3", "1,2,3"}, {"1.234,5", "1.234,5"}, {"12.5", "12.5"}};
  for (const auto& c : cases) EXPECT_EQ(AsTypedNumber(c.typed), c.read);
}

TEST(Numbers, TakeTheWholeText) {
  EXPECT_EQ(StrToInt(""), 0);
  // The $ marks hexadecimal: 1f is 31, and the sign stands before it.
  EXPECT_EQ(StrToInt(" -$1f"), -31);
  for (const char* text : {"12x", "32768", "1.5", "-", "+-1", "99999999999"}) EXPECT_FALSE(StrToInt(text)) << text;
  EXPECT_EQ(ParseNumber("+2.5E1"), 25.0);
  EXPECT_FALSE(ParseNumber("2.5 "));
}

TEST(Texts, ArePaddedByColumnsAndTrimmedByCharacters) {
  EXPECT_EQ(PadTo("焊盘", 5), "焊盘 ");
  // A Chinese character takes two columns, so the second one would need a fourth; a blank fills
  // the third.
  EXPECT_EQ(PadTo("焊盘", 3), "焊 ");
  EXPECT_EQ(TrimBlanks("\t 焊盘 \r"), "焊盘");
  EXPECT_EQ(MakeSafeName("U 1 (A) {5\"}"), "U1_A__5__");
  EXPECT_EQ(MakeSafeName("A\r\nquit"), "A__quit") << "a line of its own would be a command";
}

TEST(Names, FollowOneAnother) {
  // A number as step is added to the digits; a letter advances the letters by its place in the
  // alphabet, so B takes 1A to 1C. Letters carry as digits do: AZZ becomes BAA. Leading zeros are
  // dropped, and U10A stays because its number is at neither end.
  struct {
    const char *name, *step, *next;
  } const cases[] = {
      {"C9", "1", "C10"},        {"C007", "1", "C8"}, {"C1", "2", "C3"},     {"C1", "-1", "C0"},  {"C-1", "1", "C0"},
      {"12AB", "1", "13AB"},     {"1A", "B", "1C"},   {"U10A", "1", "U10A"}, {"U1A", "A", "U1B"}, {"Z", "A", "AA"},
      {"AZ3", "A", "BA3"},       {"a", "C", "d"},     {"U9Z", "A", "U9AA"},  {"AZZ", "a", "BAA"}, {"zz", "A", "aaa"},
      {"C32767", "1", "C32768"}, {"C1", "+", "C1"},   {"12", "A", "12"},     {"", "1", ""},       {"焊", "A", "焊"},
  };
  for (const auto& c : cases) EXPECT_EQ(IncrementDesignator(c.name, c.step), c.next) << c.name << " " << c.step;
}

TEST(Names, OfFilesAreSplitAtTheLastSlashAndDot) {
  EXPECT_EQ(ExtractDirectory("/home/pcb/a.b.PCB"), "/home/pcb");
  EXPECT_EQ(ExtractDirectory("/a.pcb"), "/");
  EXPECT_EQ(ExtractDirectory("a.pcb"), "");
  EXPECT_EQ(ExtractFileName("x.d/name"), "name");
  EXPECT_FALSE(HasExtension("x.d/name"));
  EXPECT_EQ(ChangeFileExtension("x.d/name", "REP"), "x.d/name.REP");
  EXPECT_EQ(ChangeFileExtension("x/a.b.pcb", "REP"), "x/a.b.REP");
}

TEST(Dates, MeasureAcrossMidnightMonthsAndYears) {
  EXPECT_EQ(ElapsedTimeOfDay({23, 59, 30}, {0, 0, 10}), (TimeOfDay{0, 0, 40}));
  EXPECT_EQ(ElapsedTime({10, 0, 0}, {11, 0, 0}, {2026, 5, 1}, {2026, 5, 2}), (TimeOfDay{25, 0, 0}));
  EXPECT_EQ(ElapsedTime({0, 0, 0}, {0, 0, 0}, {2026, 12, 31}, {2027, 1, 1}), (TimeOfDay{24, 0, 0}));
  // 2024 is a leap year: 28 February to 1 March is two days, 48 hours.
  EXPECT_EQ(ElapsedTime({0, 0, 0}, {0, 0, 0}, {2024, 2, 28}, {2024, 3, 1}), (TimeOfDay{48, 0, 0}));
  EXPECT_EQ(ElapsedTime({0, 0, 0}, {0, 0, 0}, {2026, 5, 2}, {2026, 5, 1}), (TimeOfDay{0, 0, 0}));
  EXPECT_EQ(FormatTime({9, 5, 3}), "09:05:03");
  // Times are cut to 8 characters and dates filled to 11, so 125:05:09 loses its last digit.
  EXPECT_EQ(FormatTime({125, 5, 9}), "125:05:0");
  EXPECT_EQ(FormatDate({1998, 1, 5}), "5-Jan-1998 ");
  EXPECT_EQ(FormatDate({2026, 12, 25}), "25-Dec-2026");
}

TEST(Lists, AreSortedAndLinkedBothWays) {
  struct Node {
    Node *Next = nullptr, *Prev = nullptr;
    int key = 0, place = 0;
  };
  std::vector<Node> nodes(6000);
  for (int i = 0; i < 6000; ++i) {
    // 7919 shares no factor with 100, so every key from 0 to 99 occurs 60 times; place keeps the
    // original order.
    nodes[i].key = i * 7919 % 100;
    nodes[i].place = i;
    nodes[i].Next = i + 1 < 6000 ? &nodes[i + 1] : nullptr;
  }
  const auto less = [](const Node* a, const Node* b) { return a->key < b->key; };
  Node* node = SortList(nodes.data(), less);
  EXPECT_EQ(node->Prev, nullptr);
  int count = 1;
  for (; node->Next; node = node->Next, ++count) {
    EXPECT_EQ(node->Next->Prev, node);
    // Strictly rising pairs demand a stable sort: nodes of equal key must stay in the order of
    // place.
    EXPECT_LT(std::pair(node->key, node->place), std::pair(node->Next->key, node->Next->place));
  }
  EXPECT_EQ(count, 6000);
  EXPECT_EQ(SortList<Node>(nullptr, less), nullptr);
}
