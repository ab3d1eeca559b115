// random_editor.h: does what the commands of the editor do, at random, and records it.
#pragma once

#include <string>

#include "support/random_records.h"

namespace kdx {

class RandomEditor : public RandomRecords {
 public:
  using RandomRecords::RandomRecords;

  // One command; its name. The first ones give the others something to work on.
  std::string Run(bool first);

 private:
  void PlaceCopper();
  void PlaceComponent();
  void PlacePolygon();
  template <typename T>
  void DeleteOne(void (*walk)(Procedure<T>), void (*remove)(T*), void (*free)(T*), RecordKind kind);
  void DeleteComponent();
  void Delete();
  void Move();
  void DragEnd();
  void ChangeComponentPlace();
  void TurnSelection();
  template <typename T>
  void SelectSome(void (*walk)(Procedure<T>), RecordKind kind);
  void Select();
  void ChangeSizes();
  void ChangePad();
  void ChangeLayer();
  void ChangeText();
  void ChangeArc();
  void TurnItem();
  void AddNetWithPads();
  void ChangeNet();
  void DeleteNet();
  void ExchangePins();
  void Route();
  void RoutePart();
  void ChangeNetOfCopper();
  void ChangeFlags();
  void MoveOnShiftedBoard();
};

}  // namespace kdx
