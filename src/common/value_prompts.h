// value_prompts.h: asks for one value, in a line or from a menu at the pointer.
#pragma once

#include <string>
#include <string_view>

#include "common/length.h"

namespace kdx {

// --- One line. False leaves the value. `inMil` is the display unit, and then the unit that was typed. The prompt names
// the limits; what lies beyond them is refused.

bool EnterTextById(std::string& text, int promptId, int maxLength, int kind);  // kind 0: in capitals
bool EnterNameById(std::string& name, int promptId, int maxLength, int kind);  // without blanks around it
bool EnterIntegerById(int& value, int min, int max, int promptId);
bool EnterLengthById(Length& value, bool& inMil, Length min, Length max, int promptId);
bool EnterRealLengthById(double& value, bool& inMil, Length min, Length max, int promptId);
bool EnterRealById(double& value, double min, double max, int promptId);

// --- From the usual values in a menu, whose last entry asks for another one

bool PopupLengthValue(Length& value, bool& inMil, Length min, Length max, std::string_view menuName);
bool PopupRealLengthValue(double& value, bool& inMil, Length min, Length max, std::string_view menuName);

// --- The values that change most often

bool PopupTrackWidth(Length& value, bool displayInMil);
bool EnterTrackWidth(Length& value, bool displayInMil);
bool PopupViaSize(Length& value, bool displayInMil);
bool EnterViaSize(Length& value, bool displayInMil);
bool PopupViaHole(Length& value, bool displayInMil);
bool EnterViaHole(Length& value, bool displayInMil);
bool PopupStringHeight(Length& value, bool displayInMil);
bool EnterStringHeight(Length& value, bool displayInMil);

bool PopupSnapGrid(double& value, bool& inMil);  // the grid and the display take the unit that was typed
bool EnterSnapGrid(double& value, bool& inMil);
bool PopupVisibleGrid(double& value, bool& inMil);  // the grid takes it
bool EnterVisibleGrid(double& value, bool& inMil);
bool EnterComponentGrid(double& value, bool displayInMil);

void PopupZoom();  // its entries run commands
bool EnterZoomValue(double& value);
bool EnterRotationAngle(double& angle);  // brought into 0 to 360
bool EnterShoveDepth(int& value);
bool PopupLayer(int& layer);

// The button of the question whether to delete; Yes without asking when the option ConfirmDelete is off.
int ConfirmDeleteIfEnabled(int offered);

}  // namespace kdx
