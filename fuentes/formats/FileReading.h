#pragma once
#include "elements/TElementoGPS.h"

// Reads any file that the program opens, on any thread, and appends the elements that it holds: one of that
// kind, or those of a GPX, KML or MapSource text file (OBJ_Exchange). They have no parent yet.
//
// A file on the web is fetched first; it can't be saved where it came from. Parts that can't be written back
// whole are marked as new. After a success the error text may hold a note ("@...").
bool ReadFile(TTipoObjetoGPS kind, const TStringNomFitx& name, const char* options,
              VectorP<TElementoGPS>& read, DString& error, TMonitorProc* monitor);

// What a file is that bears the extension of that kind: texts of MapSource look like maps by theirs.
TTipoObjetoGPS KindByContent(const TStringNomFitx& file, TTipoObjetoGPS byExtension);
