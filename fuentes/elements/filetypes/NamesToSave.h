#pragma once
#include "elements/filetypes/FileTypes.h"

class TElementoGPS;

// Names for files that the program saves without a dialog.

// "walk.trk", or else "walk-2.trk" ...: nothing on the disk is replaced, and no open element has it but
// `own`.
TStringNomFitx UnusedName(TElementoGPS& root, const TStringNomFitx& wanted,
                          const TElementoGPS* own = nullptr);
TStringNomFitx NameInDialog(ETipoArchivo type, TStringNomFitx name);  // with the folder where that one saves
