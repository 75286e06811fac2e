#pragma once
#include <functional>
#include <utility>

// A value of a control that form code reads and assigns like a plain member: `check->Checked = true;`
template <class T>
class ValueMng {
public:
    ValueMng(std::function<T()> get, std::function<void(T)> set)
        : get_(std::move(get)), set_(std::move(set)) {}
    ValueMng(const ValueMng&) = default;
    ValueMng& operator=(T value) {
        set_(value);
        return *this;
    }
    ValueMng& operator=(const ValueMng& o) { return *this = static_cast<T>(o); }
    operator T() const { return get_(); }

private:
    std::function<T()> get_;
    std::function<void(T)> set_;
};
