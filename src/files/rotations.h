// rotations.h: finds out how components are turned by comparing their pads with those of their patterns.
#pragma once

namespace kdx {

// For a board that was just read from a file without rotations: when the user wants it, they are worked out.
void OfferRotationUpdate();

// Each is one step of the history. Components without a pattern in the open libraries end selected, without rotation.
void RecalculateAllRotations();
void RecalculateSelectedRotations();  // asks first

}  // namespace kdx
