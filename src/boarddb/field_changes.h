// field_changes.h: how the history changes a number or flag of a record: it exchanges the values old and new.
#pragma once

#include "boarddb/primitive.h"

namespace kdx {

using FieldExchanger = void (*)(Record* record, Real& value);

// What follows from the fields of a record.
inline void FollowFields(Record*) {}
void FollowFields(PrimitiveHeader* primitive);
void FollowFields(TextString* text);
void FollowFields(Arc* arc);

template <auto field>
struct FieldTypes;
template <typename T, typename V, V T::*field>
struct FieldTypes<field> {
  using Owner = T;
  using Value = V;
};

// Every number that a record holds has its place in a real.
template <auto field>
void ExchangeField(Record* record, Real& value) {
  auto* const owner = static_cast<typename FieldTypes<field>::Owner*>(record);
  const Real before = owner->*field;
  owner->*field = static_cast<typename FieldTypes<field>::Value>(value);
  value = before;
  FollowFields(owner);
}

template <typename T>
bool IsA(const Record* record) {
  if constexpr (std::is_same_v<T, PrimitiveHeader>)
    return IsPrimitive(record);
  else
    return record->Kind == T::ownKind;
}

void AppendFieldChange(Record* record, FieldExchanger exchange, Real oldValue);

// Records a change of the first of `fields` that the record has.
template <auto... fields>
void RecordFieldChange(RecordKind, Record* record, Real newValue, Real oldValue) {
  if (!record || newValue == oldValue) return;
  const auto recordIf = [&](bool hasField, FieldExchanger exchange) {
    if (hasField) AppendFieldChange(record, exchange, oldValue);
    return hasField;
  };
  (recordIf(IsA<typename FieldTypes<fields>::Owner>(record), ExchangeField<fields>) || ...);
}

}  // namespace kdx
