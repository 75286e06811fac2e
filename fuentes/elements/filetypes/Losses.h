#pragma once
#include <functional>

#include "elements/filetypes/FileTypes.h"
#include "elements/lifetime/RefElemento.h"

class TElementoGPS;

// Saving never makes a file poorer without a word: either the writer keeps all that the reader took in, or
// the user is told what the format can't hold, and chooses another name.
//
// The kernel knows no formats: the document hands in who does (document/Losses.cpp) when it is made.
using LossesFunction = DString (*)(TElementoGPS& e, const TStringNomFitx& file, const char* options);
inline LossesFunction Losses = nullptr;

// The archive from which it was read, if its texts show files out of that. No other file gets them.
using ShownArchiveFunction = TStringNomFitx (*)(TElementoGPS& e);
inline ShownArchiveFunction ShownArchive = nullptr;

// The dialog that lists the formats in which the element can be saved, and no others.
using SaveDialogFunction = ETipoArchivo (*)(TElementoGPS& e);
inline SaveDialogFunction SaveDialogOf = nullptr;

// What would be gone if a file of that name took the element's place: "times, sections"; "" when the file
// holds all of it. `options` are the writer's.
inline DString LostInFile(TElementoGPS& e, const TStringNomFitx& file, const char* options = nullptr) {
    return Losses ? Losses(e, file, options) : DString();
}

DString LossText(const TStringNomFitx& file, const DString& lost);  // the sentence for that

// About a file that is to be the element's own; about an export only when attached files stay behind. Answers
// ANSWER_Yes to write it, also when nothing would be lost; ANSWER_No to choose another name.
int AskAboutLosses(TElementoGPS& e, const TStringNomFitx& file, const char* options = nullptr);

// The open element that was read from a file, or null.
inline std::function<TElementoGPS*(const TStringNomFitx& file)> OpenElementOf;

// What the element shows is in no file any more, so it counts as unsaved, under a free name: whatever saves
// it keeps away from the file that it had.
void LeaveFile(TElementoGPS& e);

// Another open element that was read from the file into which `e` is to be saved, and leaves it then. Main
// thread only.
class ReplacedElement {
public:
    ReplacedElement(const TStringNomFitx& file, const TElementoGPS& e);
    void FileWasReplaced() const;

private:
    RefElemento other_;  // or none
};

// Under its own name, also when it is empty. Tells what that file can't hold, and asks for another name then.
bool SaveInOwnFile(TElementoGPS& e);
