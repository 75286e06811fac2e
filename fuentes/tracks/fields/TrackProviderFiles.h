#pragma once
#include "base/TStringNomFitx.h"

class CJSON;

// Where the services are kept that tracks can be shared with. online/TrackProviders.h brings them.

TStringNomFitx TrackProvidersFile();                      // JSON: "TrackProviders", "Providers"
TStringNomFitx TrackProviderIcon(const CJSON& provider);  // "": it has none
