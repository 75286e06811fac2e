#pragma once
#include "mapimport/JobWork.h"

class TCjtoPolilineasCoords;
struct JobSettings;

// Appends the places of a text file in the job's POIMapFormat, "GeoNames" or "BDNyme", that lie in its zone.
//
// The table "layerid" of the template beside the file gives each type of place its layer; other types are
// left out, with one warning for all.
void ReadGazetteer(const TStringNomFitx& file, const JobSettings& job, TCjtoPolilineasCoords& places,
                   TMonitorProc& monitor);
