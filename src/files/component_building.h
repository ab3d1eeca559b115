// component_building.h: makes components from the primitives of a library pattern, and puts their texts around them.
#pragma once

#include <string>
#include <string_view>

#include "boarddb/pattern.h"
#include "common/options.h"
#include "files/part_shelf.h"

namespace kdx {

// What the last component was made of: the first answers when the user is asked for another one.
inline std::string LastComponentPattern = "?";
inline std::string LastComponentComment;
std::string CommentToOffer(std::string_view pattern);  // the last one was another part when its pattern differs

// On the top side with its reference point at (0, 0), in no list and not recorded. It owns the primitives from then
// on. Without memory null; the primitives stay with the caller.
Component* MakeComponent(std::string_view pattern, std::string_view designator, std::string_view comment,
                         PatternLists&& primitives);

// The same, then placed on the shelf, recorded as created and drawn.
Component* BuildComponent(std::string_view pattern, std::string_view designator, std::string_view comment,
                          PatternLists&& primitives, PartShelf& shelf);

void InitComponentText(TextString* string);  // the standard look; its text stays

// Gives the image of a text position, rotation, layer, height and font for a box on this side (1 or 16). Its own box is
// not brought up to date.
void PlaceTextAroundBox(int side, const ComponentTextDefaults& defaults, TextString& image, const WorldBox& box);

// By the options for both texts; where they would lie on one another, the designator gives way.
void PositionComponentTexts(Component* component);

}  // namespace kdx
