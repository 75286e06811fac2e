#pragma once
#include <cstring>
#include <functional>

#include "base/TStringNomFitx.h"

class TMonitorProc;

inline bool HasOption(const char* options, const char* word) { return options && std::strstr(options, word); }

// Reads a file of a map: with a monitor here and now, else as a slow job, on a worker if `inBackground`.
using LoadingJob = std::function<bool(DString& error, TMonitorProc* monitor)>;
bool RunLoading(const TStringNomFitx& file, LoadingJob job, DString& error, bool inBackground,
                TMonitorProc* monitor);
