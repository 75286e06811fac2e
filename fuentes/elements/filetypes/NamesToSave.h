#pragma once
#include "elements/filetypes/FileTypes.h"

class TElementoGPS;

// Names for files that the program saves without a dialog.

// "walk.trk", or else "walk-2.trk" ...: nothing on the disk is replaced, and no open element has it but
// `own`.
TStringNomFitx UnusedName(TElementoGPS& root, const TStringNomFitx& wanted,
                          const TElementoGPS* own = nullptr);
// For a phone's file, a place on this computer: the next phone has the same names. Others keep theirs.
TStringNomFitx NameOffPhone(TStringNomFitx name);
TStringNomFitx NameInDialog(ETipoArchivo type, TStringNomFitx name);  // with the folder where that one saves
// Unless it has that of a format: "Mt.Blanc" has none.
void AddExtension(TStringNomFitx& name, const DString& extension);
