#pragma once

// Some kinds of file have two extensions, "tif" and "tiff": TStringNomFitx::es_extension takes either for the
// other. Case doesn't count.

const char* OtherSpelling(const char* extension);  // null: there is none
bool IsSameExtension(const char* one, const char* other);
