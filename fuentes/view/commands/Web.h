#pragma once

class DString;
class TMonitorProc;
class TStringNomFitx;
class TVisor_VarnoGPS;

// Web pages and downloads for commands and scripts.

// Shows it in the user's browser, or hands a file to the desktop, but no program.
void Click_Command_Archivo_Abrir_Web_Externo(const char* address);
DString WithWebScheme(const char* address);  // "http://" in front of what has no scheme
// That of an element, which may come from anywhere. Files of known kinds are opened here; none is run.
void OpenLink(TVisor_VarnoGPS& view, const DString& link);
DString GetWWWServer();  // the maker's
// Moves what was fetched to be opened into the folder of downloads: as a temporary file it would go when the
// program ends, with all that was saved into it.
void KeepDownload(TStringNomFitx& file);

// With the wait window, and a failure is shown. A worker that brings its error text and monitor waits itself.
bool DownloadInternetUrl_File_Dialog(const DString& address, const TStringNomFitx& file, const char* title,
                                     DString* suggestedName = nullptr, DString* error = nullptr,
                                     TMonitorProc* monitor = nullptr);
// A failure is shown unless `error` takes it.
bool DownloadInternetUrl_String_Dialog(const DString& address, DString& text, const char* title,
                                       DString* error);
