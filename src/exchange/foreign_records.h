// foreign_records.h: what the readers of other programs' boards have in common.
#pragma once

#include "boarddb/constructors.h"
#include "boarddb/lists.h"
#include "boarddb/walks.h"
#include "common/units.h"
#include "files/legal_codes.h"
#include "geometry/stroke_text.h"

namespace kdx {

inline Length WholeMils(std::int64_t mils) { return HoldToBoard(double(mils) * unitsPerMil); }

// A code that is no layer becomes 32, as in the files of this program.
inline std::int16_t LegalLayer(int layer) {
  const int legal = LegalCode(CodeField::Layer, layer);
  KeepReplacedCodes(nullptr);
  return static_cast<std::int16_t>(legal);
}

// To be called for each record: a short file can name a long part many times. Ends the import where memory does.
void CountForeignRecord();

// A record of this image, in the component, or on the board without one. Null when it can't be made.
template <typename T>
T* PlaceForeign(T* (*construct)(const T&), const T& image, Component* owner = nullptr) {
  CountForeignRecord();
  T* record = construct(image);
  if (!record) return nullptr;
  record->Owner = owner;
  AddRecord(record);
  return record;
}

inline Length ForeignStrokeWidth(Length height) { return Mil(UnitsToWholeMils(StringStrokeWidth(height))); }

// True when nothing was found in the file, which is said: formats are known by a word or a number in the first line,
// which any text may have.
bool RefuseEmptyBoard();

// What follows when everything has been read: boxes, rotations from the libraries, and a board without changes.
bool FinishForeignBoard();

// Other programs have negative coordinates, this one has not.
void MoveIntoBoardArea();

// Joins what the listed connections leave apart; that is routed.
void CompleteNetConnections(Net* net);

}  // namespace kdx
