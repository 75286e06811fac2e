#pragma once
#include <string>

#include "base/TStringNomFitx.h"

// The hidden copies beside files that are being replaced together (FileTransaction), and what a killed
// program has left of them: ".new-PROCESS-NUMBER-NAME" is on its way to NAME, ".old-…" was there before.
//
// Once there is an old copy, the new ones of that number are whole and on the disk.

enum class Beside { New, Old };
std::string NameBeside(const std::string& target, Beside kind, unsigned transaction);

// Finishes what a dead process had begun in the folder, so that no file is missing, and deletes copies that
// are a day old and whose file is there.
void TidyLeftovers(const std::string& folder);
void RestoreIfMissing(const TStringNomFitx& file);  // from a leftover beside it
