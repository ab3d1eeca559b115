// search_modes.h: what the clearance search and the touch search pass over and follow.
#pragma once

#include <functional>

#include "boarddb/records.h"
#include "common/value_scope.h"

namespace kdx {

struct SearchModes {
  bool SkipExcludedLeaves = false;  // of the spatial index

  // The clearance search. The copper of the current net is exempt, and what has no net while there is no current one.
  bool ExemptOnlyWithNet = false;       // without a current net nothing is exempt
  bool ExemptByGroup = false;           // exempt is what has the tag SkipGroup, whatever its net
  int SkipGroup = -1;                   // negative: none
  bool SingleLayerPadsCollide = false;  // a pad that is not on layer 34 is an obstacle, exempt or not
  bool IgnoreKeepOut = false;           // nothing on the keep-out layer counts
  bool SelectedCollide = false;         // what is selected is an obstacle like everything else

  // The touch search.
  bool FollowContacts = false;     // goes on from the pads that it reaches; else it ends at them
  bool FollowAllCopper = true;     // else only that of the current connection, and fills of the current net
  bool PassOverHidden = false;     // what is not shown is neither reached nor selected
  bool DrawTouched = true;         // unless the caller has built a spatial index
  bool TouchNetAssign = false;     // what is reached takes the current net
  bool TouchDepthLimited = false;  // goes at most TouchDepthLimit pieces beyond the first ones
  int TouchDepthLimit = 9999;
  std::function<void(PrimitiveHeader* touched, PrimitiveHeader* from)> TouchHook;  // for every contact found
};

extern SearchModes searchModes;

// Whoever changes the modes holds one: it puts them back as they were on every way out.
struct SearchModeScope : ValueScope<SearchModes> {
  SearchModeScope() : ValueScope(searchModes) {}
};

inline void EnableSkipExcluded() { searchModes.SkipExcludedLeaves = true; }
inline void DisableSkipExcluded() { searchModes.SkipExcludedLeaves = false; }
inline void SetTouchSkipGroup(int group) { searchModes.SkipGroup = group; }
inline void EnableTouchNetAssign() { searchModes.TouchNetAssign = true; }
inline void DisableTouchNetAssign() { searchModes.TouchNetAssign = false; }

}  // namespace kdx
