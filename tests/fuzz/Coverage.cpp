// Tells libFuzzer which parts of the program an input has reached. The compiler calls the function below at
// each branch (-fsanitize-coverage=trace-pc); this file itself is built without that.
#include <array>
#include <cstdint>

extern "C" void __sanitizer_cov_8bit_counters_init(uint8_t* first, uint8_t* end);

namespace {

constexpr unsigned kCounterBits = 18;
std::array<uint8_t, 1 << kCounterBits> counters;

const struct Registration {
    Registration() { __sanitizer_cov_8bit_counters_init(counters.data(), counters.data() + counters.size()); }
} registration;

}  // namespace

extern "C" __attribute__((visibility("default"))) void __sanitizer_cov_trace_pc() {
    constexpr uint64_t kSpread = 0x9E3779B97F4A7C15;  // neighbouring branches get counters far apart
    const auto branch = reinterpret_cast<uintptr_t>(__builtin_return_address(0));
    counters[branch * kSpread >> (64 - kCounterBits)]++;
}

// Compared numbers with decimals, of which libFuzzer makes no use.
extern "C" __attribute__((visibility("default"))) void __sanitizer_cov_trace_cmpf(float, float) {}
extern "C" __attribute__((visibility("default"))) void __sanitizer_cov_trace_cmpd(double, double) {}
