#pragma once
#include "elements/filetypes/FileTypes.h"

class TElementoGPS;

// Of any kind of element: see elements/filetypes/Losses.h.
ETipoArchivo DialogForSaving(TElementoGPS& e);
DString LossesOf(TElementoGPS& e, const TStringNomFitx& file, const char* options);
TStringNomFitx ArchiveShownBy(TElementoGPS& e);
