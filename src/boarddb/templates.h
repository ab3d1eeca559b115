// templates.h: the images that new records are made from.
#pragma once

#include "boarddb/records.h"

namespace kdx {

// What file readers start from.
inline const Pad PadTemplate;
inline const Track TrackTemplate;
inline const Via ViaTemplate;
inline const Arc ArcTemplate;
inline const Fill FillTemplate;
inline const TextString StringTemplate;
inline const Component ComponentTemplate;

// What the placing commands start from; the editor keeps them up to date.
inline Pad PadDefaults;
inline Track TrackDefaults;
inline Via ViaDefaults;
inline Arc ArcDefaults;
inline Fill FillDefaults;
inline TextString StringDefaults;

}  // namespace kdx
