// kept_names_test.cpp: names that are longer than what board files keep of them.
#include "common/kept_names.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <random>
#include <set>
#include <vector>

namespace kdx {
namespace {

// Adds names to KeptNames in shuffled orders and checks that their kept forms fit the length, stay
// distinct and do not depend on the order. In the names checked last, one that fits stays whole,
// one that shares its beginning with others ends in a mark, and one with a beginning of its own is
// simply cut.
TEST(KeptNames, NoTwoAreKeptAlikeInWhateverOrderTheyCome) {
  std::vector<std::string> names = {"GND", "gnd", "/microcontroller/PA1", "/microcontroller/pa1",
                                    "a name that nothing else begins like"};
  for (int i = 0; i < 5000; ++i) names.push_back("/microcontroller/PA1" + std::to_string(i));  // marks meet, too
  // Names that already look like another's marked form must not clash with it.
  for (int i = 0; i < 20; ++i) names.push_back(KeptName(names[100 + i], NameForm::Marked, netNameLength));
  for (const char* end : {"", "甲", "乙", "A"}) names.push_back("微控制器数据总线信号x" + std::string(end));
  std::mt19937 random(1);
  std::vector<std::string> before;
  for (int round = 0; round < 3; ++round) {
    KeptNames kept(netNameLength);
    std::vector<std::string> order = names;
    std::shuffle(order.begin(), order.end(), random);
    // Every name is added before the first is asked for, since the others decide whether a name
    // needs a mark.
    for (const std::string& name : order) kept.Add(name);
    std::vector<std::string> now;
    for (const std::string& name : names) {
      now.push_back(kept.Of(name));
      EXPECT_TRUE(IsKeptName(now.back(), name, netNameLength)) << name;
      EXPECT_LE(TextLength(now.back()), netNameLength);
    }
    EXPECT_EQ(std::set<std::string>(now.begin(), now.end()).size(), names.size());
    if (round) {
      EXPECT_EQ(now, before);
    }
    before = now;
  }
  EXPECT_EQ(before[0], "GND");
  EXPECT_EQ(before[3], "/microcontroller/pa1");
  EXPECT_EQ(before[4], "a name that nothing ");
  // 15 characters, the ~ and a mark of 4 fill the 20.
  EXPECT_EQ(before[2], "/microcontrolle~" + MarkOfName(names[2], 4)) << "the 20 characters of others begin so, too";
  EXPECT_FALSE(IsKeptName("/microcontroller/PA", names[2], netNameLength));
}

}  // namespace
}  // namespace kdx
