#pragma once
#include <string>

#include "base/DString.h"

class TStringNomFitx;

// How the open files were when the program last read or wrote them, to notice that another copy of it,
// another program or a synchronised folder has changed one since. From any thread.
namespace FileStamps {

void Remember(const TStringNomFitx& file);  // call it before the file is read
void Renew(const std::string& path);        // this program has written it; does nothing for others than these
bool IsRemembered(const TStringNomFitx& file);
bool ChangedElsewhere(const TStringNomFitx& file);
// It is damaged, and holds more than is open: until it is written, or read again.
void NoteUnread(const TStringNomFitx& file);
bool HasUnread(const TStringNomFitx& file);
// Its folder is where a share or disk was mounted, which isn't there now: what is written there would vanish
// below it.
bool IsDiskAway(const std::string& path);

// What is remembered, as a text beside a copy of unsaved changes: the next start of the program goes on from
// there.
DString Note(const TStringNomFitx& file);
void Recall(const TStringNomFitx& file, const DString& note);

}  // namespace FileStamps
