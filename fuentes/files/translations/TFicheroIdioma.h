#pragma once
#include "files/TFicheroZKV.h"

// Reads a text line by line, in UTF-8 or in UTF-16 when its mark says so. Lines are trimmed and come in the
// program's code page; an empty line reads as "", as does the end: eof() tells them apart.
class TFicheroIdioma {
public:
    bool AbreRead(const TStringNomFitx& name, DString& error);
    TFicheroIdioma& operator>>(DString& line);
    bool eof() { return file_.eof(); }  // the last line has been read

private:
    TFicheroZKV file_;
};
