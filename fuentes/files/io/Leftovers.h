#pragma once
#include <string>

#include "base/TStringNomFitx.h"

// The hidden copies beside files that are being replaced together (FileTransaction), and what a killed
// program has left of them: ".new-PROCESS-NUMBER-NAME" is on its way to NAME, ".old-…" was there before. A
// single file that is being written is NAME.$$$.
//
// Once there is an old copy, the new ones of that number are whole and on the disk. It is empty where there
// was no file before.

enum class Beside { New, Old };
std::string NameBeside(const std::string& target, Beside kind, unsigned transaction);
std::string TargetOf(const std::string& file);  // the name that the user knows; any other stays

// Finishes what a dead process had begun in the folder, so that no file is missing, and deletes what is a day
// old and of no use: its file is there, or it is a hidden part of a file that never was.
void TidyLeftovers(const std::string& folder);
void TidyBeside(const TStringNomFitx& file);  // once for each folder and run, and when the file is missing
