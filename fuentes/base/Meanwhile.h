#pragma once
#include <type_traits>
#include <utility>

// Gives a variable a value for as long as it lives, also when an exception ends that:
//
//     if (painting_) return;
//     const Meanwhile noOther(painting_, true);
template <class T>
class [[nodiscard]] Meanwhile {
public:
    Meanwhile(T& variable, std::type_identity_t<T> value)
        : variable_(variable), old_(std::exchange(variable, std::move(value))) {}
    Meanwhile(const Meanwhile&) = delete;
    ~Meanwhile() { variable_ = old_; }

private:
    T& variable_;
    const T old_;
};
