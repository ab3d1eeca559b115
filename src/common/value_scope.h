// value_scope.h: a variable that has another value for a while.
#pragma once

#include <utility>

namespace kdx {

// Puts the value back as it was on every way out.
template <typename T>
class ValueScope {
 public:
  explicit ValueScope(T& variable) : variable_(variable), before_(variable) {}
  ValueScope(T& variable, T value) : variable_(variable), before_(std::exchange(variable, std::move(value))) {}
  ~ValueScope() { variable_ = std::move(before_); }
  ValueScope(const ValueScope&) = delete;
  ValueScope& operator=(const ValueScope&) = delete;

 private:
  T& variable_;
  T before_;
};

}  // namespace kdx
