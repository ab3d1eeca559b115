// gerber_import_macros.cpp: works out the numbers of a macro, draws its pieces, and compares them with pads.
#include "output/gerber_import_macros.h"

#include <algorithm>
#include <cmath>
#include <map>
#include <numbers>

#include "boarddb/records.h"
#include "common/strings.h"
#include "geometry/arcs.h"

namespace kdx {

namespace {

// Turns the text of a macro into polygons and looks for the one pad that covers the same ground.
// BuildMacro splits the text at its asterisks, has Formula work out the numbers and BuildPiece
// draw the pieces, while assignments change the parameters for the lines after them. FindPadForm
// takes the areas, turns them back by the angle from FindTurn and samples their box with IsWithin.
// The order of the areas has to be kept, since a later one covers or clears those before it.
constexpr std::size_t mostParameters = 1000, mostCorners = 10'000;
constexpr int deepest = 50;  // parentheses within each other

// A sum of products of numbers and parameters such as "$1x0.5-$2".
class Formula {
 public:
  // Keeps a view of the text and a reference to the parameters, so both must outlive the formula.
  Formula(std::string_view text, const std::vector<double>& parameters) : rest_(text), parameters_(parameters) {}

  // Sum, Product and Value call each other so that products bind before sums. With $1 = 60 and $2
  // = 10, "$1x0.5-$2" gives 30 first and then 30 - 10 = 20.
  double Sum(int depth = 0) {
    double sum = Product(depth);
    for (char sign; (sign = Take("+-"));) sum += sign == '+' ? Product(depth) : -Product(depth);
    return sum;
  }

 private:
  // Gives 0 and leaves the text alone when the next character isn't wanted, which ends the loops
  // of the callers.
  char Take(std::string_view wanted) {
    if (rest_.empty() || wanted.find(rest_[0]) == wanted.npos) return 0;
    const char taken = rest_[0];
    rest_.remove_prefix(1);
    return taken;
  }

  double Product(int depth) {
    double product = Value(depth);
    for (char sign; (sign = Take("xX/"));) {
      const double value = Value(depth);
      // A division by zero turns the product so far into 0, so that no infinity gets into the
      // coordinates.
      product = sign != '/' ? product * value : value == 0 ? 0 : product / value;
    }
    return product;
  }

  double Value(int depth) {
    const bool isNegative = Take("+-") == '-';
    double value = 0;
    // At the limit no further parenthesis is opened, so a text full of them can't use up the
    // stack.
    if (depth < deepest && Take("(")) {
      value = Sum(depth + 1);
      Take(")");
    } else if (Take("$")) {
      // Clamped before the cast, which is undefined for a double beyond the range of the integer.
      // Parameters count from 1, and one that isn't there reads as 0.
      const auto number = static_cast<std::size_t>(std::clamp(TakeNumber(rest_).value_or(0), 0.0, 1e6));
      value = number >= 1 && number <= parameters_.size() ? parameters_[number - 1] : 0;
    } else {
      value = TakeNumber(rest_).value_or(0);
    }
    return isNegative ? -value : value;
  }

  std::string_view rest_;
  const std::vector<double>& parameters_;
};

double Evaluate(std::string_view text, const std::vector<double>& parameters) {
  const double value = Formula(text, parameters).Sum();
  return std::abs(value) < 1e6 ? value : 0;  // also when it is no number
}

using FilmOutline = std::vector<Point>;

FilmOutline RegularPolygon(Point centre, double diameter, int corners) {
  FilmOutline outline;
  for (int i = 0; i < corners; ++i)
    outline.push_back(PointOnCircle(centre.X, centre.Y, diameter / 2, 360.0 * i / corners));
  return outline;
}

FilmOutline Rectangle(double x1, double y1, double x2, double y2) { return {{x1, y1}, {x2, y1}, {x2, y2}, {x1, y2}}; }

// Of the numbers of a piece, the kind first.
FilmOutline BuildPiece(const std::vector<double>& numbers) {
  const auto n = [&](std::size_t place) { return place < numbers.size() ? numbers[place] : 0; };
  constexpr int roundCorners = 32;
  const int kind = static_cast<int>(std::clamp(n(0), 0.0, 99.0));
  if (kind == 6) return RegularPolygon({n(1), n(2)}, n(3), roundCorners);  // a target
  FilmOutline outline;
  // Holds for kinds 5, 21 and 22. The others have their angle at another place.
  Real turn = n(6);
  switch (kind) {
    case 1:
      outline = RegularPolygon({n(3), n(4)}, n(2), roundCorners);
      turn = n(5);
      break;
    case 2:
    case 20: {
      // x and y reach half the width to the side of the line. From (0, 0) to (10, 0) with width 2
      // they are 0 and 1, so the corners are (0, 1), (0, -1), (10, -1) and (10, 1).
      const double length = std::hypot(n(5) - n(3), n(6) - n(4));
      const double x = length ? (n(4) - n(6)) / length * n(2) / 2 : 0,
                   y = length ? (n(5) - n(3)) / length * n(2) / 2 : 0;
      outline = {{n(3) + x, n(4) + y}, {n(3) - x, n(4) - y}, {n(5) - x, n(6) - y}, {n(5) + x, n(6) + y}};
      turn = n(7);
      break;
    }
    case 21: outline = Rectangle(n(4) - n(2) / 2, n(5) - n(3) / 2, n(4) + n(2) / 2, n(5) + n(3) / 2); break;
    case 22: outline = Rectangle(n(4), n(5), n(4) + n(2), n(5) + n(3)); break;
    case 4: {
      std::size_t place = 3;
      const double sides = std::clamp(n(2), 0.0, double(numbers.size()));
      // There is one corner more than sides: 3 sides take the places 3 to 10, and `place` ends at
      // 11, where the angle stands.
      for (int i = 0; i <= int(sides) && place + 1 < numbers.size(); ++i, place += 2)
        outline.push_back({n(place), n(place + 1)});
      turn = n(place);
      // The last corner is the first one again, but not in all films.
      const bool isClosed = outline.size() > 1 && outline[0].X == outline.back().X && outline[0].Y == outline.back().Y;
      // FindTurn wants exactly four corners, and would pass over a rectangle that kept its fifth.
      if (isClosed) outline.pop_back();
      break;
    }
    case 5: outline = RegularPolygon({n(3), n(4)}, n(5), static_cast<int>(std::clamp(n(2), 3.0, 12.0))); break;
    default: return {};
  }
  const double cosine = CosDegrees(turn), sine = SinDegrees(turn);
  // Turns about the point of the flash, not the middle of the piece: by 90 degrees, (10, 0) goes
  // to (0, 10).
  for (Point& p : outline) p = {p.X * cosine - p.Y * sine, p.X * sine + p.Y * cosine};
  return outline;
}

bool IsWithin(const FilmOutline& outline, Point p) {
  bool within = false;
  for (std::size_t i = 0; i < outline.size(); ++i) {
    const Point &a = outline[i], &b = outline[(i + 1) % outline.size()];
    // Counts the edges to the right of p; an odd count means inside. A corner level with p counts
    // as below it, so level edges are passed over and never divide by zero.
    if ((a.Y > p.Y) != (b.Y > p.Y) && p.X < a.X + (p.Y - a.Y) / (b.Y - a.Y) * (b.X - a.X)) within = !within;
  }
  return within;
}

// How a rectangle among the areas is turned, in [0, 90).
Real FindTurn(const std::vector<FilmArea>& areas) {
  for (const auto& [area, isClear] : areas) {
    if (isClear || area.size() != 4 || (area[0].X == area[1].X && area[0].Y == area[1].Y)) continue;
    const Real turn = std::fmod(AngleOfPoint(area[1].X, area[1].Y, area[0].X, area[0].Y), 90);
    // A rectangle looks the same after a quarter turn with its sides exchanged, so 135 degrees
    // become 45. Angles next to either end count as 0, lest rounding turn an upright pad by
    // 89.995.
    return turn > 89.99 || turn < 0.01 ? 0 : turn;
  }
  return 0;
}

}  // namespace

std::vector<FilmArea> BuildMacro(std::string_view macro, std::vector<double> parameters) {
  std::vector<FilmArea> areas;
  std::size_t corners = 0;
  while (!macro.empty()) {
    const std::string_view line = macro.substr(0, macro.find('*'));
    macro.remove_prefix(std::min(line.size() + 1, macro.size()));
    std::string text(line);
    std::erase_if(text, [](char c) { return static_cast<unsigned char>(c) <= ' '; });
    if (text.empty() || text[0] == '0') continue;  // a comment
    std::string_view rest = text;
    if (const std::size_t equals = rest.find('='); rest[0] == '$' && equals != rest.npos) {
      const int number = StrToInt(rest.substr(1, equals - 1)).value_or(0);
      // The upper limit keeps one assignment from making the list as long as it likes.
      if (number < 1 || number > int(mostParameters)) continue;
      const double value = Evaluate(rest.substr(equals + 1), parameters);
      if (int(parameters.size()) < number) parameters.resize(number);
      parameters[number - 1] = value;
      continue;
    }
    std::vector<double> numbers;
    while (!rest.empty()) {
      const std::string_view piece = rest.substr(0, rest.find(','));
      rest.remove_prefix(std::min(piece.size() + 1, rest.size()));
      numbers.push_back(Evaluate(piece, parameters));
    }
    FilmOutline outline = BuildPiece(numbers);
    corners += outline.size();
    if (corners > mostCorners) break;
    // The text isn't empty here, so there is a first number. A target has a coordinate in second
    // place, where other kinds say whether they are clear.
    const bool isTarget = numbers[0] == 6, isClear = !isTarget && (numbers.size() < 2 || numbers[1] == 0);
    if (outline.size() > 2) areas.push_back({std::move(outline), isClear});
  }
  return areas;
}

std::optional<PadForm> FindPadForm(const std::vector<FilmArea>& areas) {
  const Real turn = FindTurn(areas);
  const double cosine = CosDegrees(turn), sine = SinDegrees(turn);
  constexpr double farthest = 1e9;
  RealBox box{farthest, farthest, -farthest, -farthest};  // as the pad lies before it is turned
  for (const auto& [outline, isClear] : areas) {
    if (isClear) continue;
    for (const Point& p : outline) {
      // Turns the point back, the reverse of `place` below.
      const double x = p.X * cosine + p.Y * sine, y = p.Y * cosine - p.X * sine;
      box = {std::min(box.X1, x), std::min(box.Y1, y), std::max(box.X2, x), std::max(box.Y2, y)};
    }
  }
  const double sizeX = box.X2 - box.X1, sizeY = box.Y2 - box.Y1, size = std::min(sizeX, sizeY);
  // Without exposed areas the box is still inside out and its size negative.
  if (!(size > 0)) return std::nullopt;
  const auto place = [&](double x, double y) { return Point{x * cosine - y * sine, x * sine + y * cosine}; };
  const Point centre{(box.X1 + box.X2) / 2, (box.Y1 + box.Y2) / 2};

  // The places in its box where a pad of each shape differs from the areas.
  constexpr int steps = 24, mostDifferent = steps * steps * 12 / 100;
  std::map<int, int> different;
  for (int i = 0; i < steps * steps; ++i) {
    const double x = (i % steps + 0.5) / steps * sizeX - sizeX / 2, y = (i / steps + 0.5) / steps * sizeY - sizeY / 2;
    const Point p = place(centre.X + x, centre.Y + y);
    // The last area over a place decides whether it is exposed, so the search runs from the back.
    const auto last =
        std::find_if(areas.rbegin(), areas.rend(), [&](const FilmArea& area) { return IsWithin(area.outline, p); });
    const bool isExposed = last != areas.rend() && !last->isClear;
    // How far the place lies beyond the middle line of the pad. In a pad of 60 by 20 the line
    // reaches 20 to each side, so (29, 9) is 9 beyond both ways: outside the round shape, as 12.7
    // > 10, and the octagon, as 18 > 14.1.
    const double beyondX = std::max(0.0, std::abs(x) - (sizeX - size) / 2);
    const double beyondY = std::max(0.0, std::abs(y) - (sizeY - size) / 2);
    different[RectangularShape] += !isExposed;
    different[RoundShape] += isExposed != (std::hypot(beyondX, beyondY) <= size / 2);
    different[OctagonalShape] += isExposed != (beyondX + beyondY <= size * std::numbers::sqrt2 / 2);
  }
  const auto likest = std::min_element(different.begin(), different.end(),
                                       [](const auto& a, const auto& b) { return a.second < b.second; });
  // Of the 576 places, 69 may differ.
  if (likest->second > mostDifferent) return std::nullopt;
  return PadForm{likest->first, sizeX, sizeY, turn, place(centre.X, centre.Y)};
}

}  // namespace kdx
