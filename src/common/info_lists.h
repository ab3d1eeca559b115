// info_lists.h: the lists that commands fill for the user to look at or to choose from.
#pragma once

#include <string>
#include <string_view>

namespace kdx {

void ClearInfoLists();
void AddInfoLine(std::string_view text);
void AddInfoLine2(std::string_view text);  // of the second list, only shown
std::string GetInfoLine(int n);            // from 1
int GetInfoLineCount();
void SetInfoTitle(std::string_view text);

// The number of the chosen line of the first list, 0 when none was chosen.
int ShowInfoDialog();
int ShowInfoDoubleDialog();

void SortInfoLines();  // the first list, as CompareDesignators orders it

enum class DesignatorRelation { NotBefore = 1, NotAfter = 2, Before = 3, After = 4 };
// Texts up to their first blank, with runs of digits compared as numbers: C2, C10, C10A, U1.
bool CompareDesignators(std::string_view a, std::string_view b, DesignatorRelation relation);

}  // namespace kdx
