#pragma once

class DString;
class TMonitorProc;
class TStringNomFitx;

// Web pages and downloads for commands and scripts.

// Shows it in the user's browser. What isn't an http or https address gets "http://" in front.
void Click_Command_Archivo_Abrir_Web_Externo(const char* address);
DString WithWebScheme(const char* address);
DString GetWWWServer();  // the maker's

// With the wait window, and a failure is shown. A worker that brings its error text and monitor waits itself.
bool DownloadInternetUrl_File_Dialog(const DString& address, const TStringNomFitx& file, const char* title,
                                     DString* suggestedName = nullptr, DString* error = nullptr,
                                     TMonitorProc* monitor = nullptr);
// A failure is shown unless `error` takes it.
bool DownloadInternetUrl_String_Dialog(const DString& address, DString& text, const char* title,
                                       DString* error);
