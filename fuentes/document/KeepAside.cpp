/*
 * Moves an unreadable file to a free name and warns the user; the new name is told only if the
 * move worked, and the reason only if there is one.
 */
#include "document/KeepAside.h"

#include "base/ErrorTexts.h"
#include "base/MessageBoxCodes.h"
#include "elements/filetypes/TElemsIO.h"
#include "files/folders/FreeNames.h"
#include "files/folders/TFitxUtils.h"
#include "files/translations/TIdiomaDef.h"

bool KeepUnreadableFileAside(const TStringNomFitx& file, const DString& reason) {
    const auto& texts = PtrIdiomaDef->DudazUZI;
    const TStringNomFitx aside = FreeNameBeside(file, texts[20203]);  // "damaged"
    // Moved before the message is built, since the outcome decides its text.
    const bool moved = TFitxUtils::Move_File(file, aside);
    DString message = texts[20201], kept = texts[20202];  // "It has been kept as %s.", "%s can't be read."
    message.Sustituye("%s", file);
    kept.Sustituye("%s", aside.nom_fitx_ext());
    if (moved) message << " " << kept;
    if (reason.strlen()) message << "\r\n" << NoteText(reason);
    ElemsIO.MessageBoxIO(message, PtrIdiomaDef->ProgramName(), MB_Warning);
    return moved;
}
