#pragma once
#include <cstdint>

// A decimal number of three to four digits in 16 bits: a signed mantissa in the low 12, and above it the
// signed power of ten that divides it. Digits beyond those are cut off. The word stands in stored files.
struct short_float10 {
    uint16_t word = 0;

    short_float10() = default;
    explicit short_float10(float value) { Set(value); }
    bool operator==(const short_float10&) const = default;

    void Set(float value);
    float AsFloat() const { return word ? float(Value()) : 0; }
    int AsInt() const;

private:
    double Value() const;
};
