// board_image.h: everything that a board holds, as text, so that tests can compare whole boards field by field.
#pragma once

#include <functional>
#include <map>
#include <string>

#include "boarddb/records.h"

// How a link to another record is written; empty for one that doesn't count.
using LinkText = std::function<std::string(const kdx::Record*)>;

// All fields of a record but its place in lists, scratch numbers and what follows from other fields.
std::string DescribeRecord(const kdx::Record* record, const LinkText& link);

// Every record on the current board, by address, and in which list it is. The order within lists does not count.
using BoardImage = std::map<const kdx::Record*, std::string>;
BoardImage TakeBoardImage();

// What differs, at most a few lines; empty for equal boards.
std::string CompareBoards(const BoardImage& expected, const BoardImage& found);

// Every record in list order with links as numbers: equal for boards that were read from the same file.
std::string DescribeBoardInOrder();
