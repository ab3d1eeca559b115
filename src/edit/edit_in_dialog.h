// edit_in_dialog.h: lets the user change the copy of an object in its property dialog.
// True when the change is meant for all matching objects. Cancel leaves the copy as it was (ChangeDialogAccepted).
#pragma once

#include "edit/properties.h"

namespace kdx {

struct ApertureEntry;
struct PadType;

bool EditTrackInDialog(Track& image);
bool EditFillInDialog(Fill& image);
bool EditArcInDialog(Arc& image);
bool EditViaInDialog(Via& image);
bool EditPadInDialog(Pad& image);  // with the dialog of the pad stack
bool EditStringInDialog(TextString& image, bool isDesignator);
bool EditComponentInDialog(ComponentImage& image);  // with the dialogs of its texts
bool EditDesignatorInDialog(ComponentText& image);
bool EditCommentInDialog(ComponentText& image);
bool EditPadTypeInDialog(PadType& image);
bool EditApertureInDialog(ApertureEntry& image);
// Of this net. When it has no start or end node, the image gets them, also after Cancel.
bool EditNetInDialog(const Net* net, Net& image);

}  // namespace kdx
