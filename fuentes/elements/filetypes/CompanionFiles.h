#pragma once
#include "base/TStringNomFitx.h"
#include "base/Vectors.h"

// Appends the files that belong to `file` and lie beside it, such as a shapefile's table and projection.
void AddCompanions(const TStringNomFitx& file, VectorS<TStringNomFitx>& files);
