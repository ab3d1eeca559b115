// gerber_file.h: writes one film: moves, strokes, flashes and arcs at points of the board.
// One film is open at a time. Every point goes through OutputX and OutputY.
#pragma once

#include <string>

#include "common/length.h"

namespace kdx {

extern int CurrentDCode;  // the aperture of what follows

bool OpenGerberFile(const std::string& name);  // with its header. A failure has been reported.
bool CompleteGerberFile();                     // writes its end; whether the film is on disk, not yet in its place
bool FinishGerberFile();                       // puts the complete film in its place
void DiscardGerberFile();                      // the file that was there before stays
bool IsGerberFileOpen();

void WriteGerberHeader();
void SelectAperture(int dCode);
void GerberMoveTo(Length x, Length y);
void GerberFlash(Length x, Length y);
// One stroke, from the end that is nearer to where the last one ended.
void GerberSegment(Length x1, Length y1, Length x2, Length y2);
// Around the centre at start + (i, j), as seen on the film; equal ends are a full circle.
void GerberArcCCW(Length startX, Length startY, Length endX, Length endY, Length i, Length j);
void GerberArcCW(Length startX, Length startY, Length endX, Length endY, Length i, Length j);
void GerberPenUp();

}  // namespace kdx
