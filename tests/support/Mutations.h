#pragma once
#include <functional>
#include <string>

#include "base/TStringNomFitx.h"

// Damaged forms of a valid file, for readers that must survive anything: cut at many lengths, with bytes
// changed, extreme numbers put in, and stretches dropped or doubled. The same seed gives the same forms.
//
// `count` is what every run of the tests can afford. VARNO_MUTATIONS in the environment multiplies it, for
// long runs under the address checker.
void ForEachMutation(const std::string& valid, int count, const std::function<void(const std::string&)>& read,
                     unsigned seed = 1);

// The same, each written to a file of that name in a folder of its own.
void ForEachMutatedFile(const std::string& name, const std::string& valid, int count,
                        const std::function<void(const TStringNomFitx&)>& read, unsigned seed = 1);
