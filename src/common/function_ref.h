// function_ref.h: a procedure handed to a walk: any callable, without a copy of it.
#pragma once

#include <cstddef>
#include <memory>
#include <type_traits>

namespace kdx {

template <typename Signature>
class FunctionRef;

// Holds a function, a lambda or nothing. A lambda must outlive the call that it is handed to.
template <typename Result, typename... Arguments>
class FunctionRef<Result(Arguments...)> {
 public:
  FunctionRef() = default;
  FunctionRef(std::nullptr_t) {}

  template <typename Function>
  requires(!std::is_same_v<std::remove_cvref_t<Function>, FunctionRef> &&
           std::is_invocable_r_v<Result, Function&, Arguments...>) FunctionRef(Function&& function) {
    using Plain = std::remove_reference_t<Function>;
    if constexpr (std::is_function_v<std::remove_pointer_t<Plain>>) {
      std::remove_pointer_t<Plain>* pointer = function;
      if (!pointer) return;
      target_.function = reinterpret_cast<void (*)()>(pointer);
      call_ = [](Target target, Arguments... arguments) -> Result {
        return static_cast<Result>(
            reinterpret_cast<std::remove_pointer_t<Plain>*>(target.function)(static_cast<Arguments>(arguments)...));
      };
    } else {
      target_.object = const_cast<void*>(static_cast<const void*>(std::addressof(function)));
      call_ = [](Target target, Arguments... arguments) -> Result {
        return static_cast<Result>((*static_cast<Plain*>(target.object))(static_cast<Arguments>(arguments)...));
      };
    }
  }

  explicit operator bool() const { return call_ != nullptr; }
  Result operator()(Arguments... arguments) const { return call_(target_, static_cast<Arguments>(arguments)...); }

 private:
  union Target {
    void* object = nullptr;
    void (*function)();
  };
  Target target_;
  Result (*call_)(Target, Arguments...) = nullptr;
};

}  // namespace kdx
