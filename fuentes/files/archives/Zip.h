#pragma once
#include "base/TStringNomFitx.h"
#include "base/Vectors.h"

class TMonitorProc;

// Zip, gzip and tar files, unpacked to disk or listed.
//
// Names that would climb out of the target folder, archives that unpack to more than they
// declare or than the disk holds, and damaged entries end in a false result; what the
// failing entry left is deleted.

bool Es_Extension_Zip(const TStringNomFitx&);  // zip, apk, kmz

class TFicheroZKV_zip {
public:
    static bool Smell(const TStringNomFitx&);  // the part before "!" has such an extension
};

// Append the names in archive order; true when there is an entry.
bool GetListaZip(const TStringNomFitx& zip, VectorS<DString>& names);
bool GetListaZipZ(const TStringNomFitx& zip, VectorS<DString>& names);
bool GetListaZipZSize(const TStringNomFitx& zip, VectorS<DString>& names, VectorS<long long>& sizes);

// Every entry unpacks to what its CRC says. False too after a cancel.
bool Verifica_ZIP(const TStringNomFitx& zip, TMonitorProc* = nullptr);
bool Verifica_ZIP_Unzipped(const TStringNomFitx& zip, const char* folder);  // every entry exists there

// All of it; extraidos gets the full names of the files.
bool Desen_ZIP_Monitor(const TStringNomFitx& zip, const char* folder, DString& error, TMonitorProc*,
                       VectorS<DString>* extracted = nullptr);

// One entry, compared without case. When it is missing and first is set, the first file is
// taken and entry becomes its name. An `out` that ends in "/" gets the file's name added.
bool Desenzipa(const TStringNomFitx& zip, TStringNomFitx& entry, TStringNomFitx& out, bool first = false);

// Write a zip that holds the files under the entry names of the same positions.
bool Enzipa(const TStringNomFitx& zip, const TStringNomFitx& file, const char* entry);
bool Enzipa(const TStringNomFitx& zip, const VectorS<TStringNomFitx>& files, const VectorS<DString>& entries);
bool Enzipa(const TStringNomFitx& zip, const VectorS<DString>& entries, const VectorS<TStringNomFitx>& files);

// Hands over every entry of at most 999,999 bytes, which live during the call; answers how many.
int ExecListaZip(const TStringNomFitx& zip, void* data,
                 void (*f)(void* data, const TStringNomFitx& zip, const char* entry, int n,
                           const unsigned char* bytes));

// Whether the text stands in the first 256,000 bytes of an entry with that extension.
bool Smell_StrInZIP(const TStringNomFitx& zip, const char* ext, const char* text);

bool Desen_GZ(const TStringNomFitx& gz, const TStringNomFitx& target);
bool Desen_TAR(const TStringNomFitx& tar, const char* entry, const TStringNomFitx& target);
// Into an existing folder.
bool Desen_TAR_GZ(const TStringNomFitx& tgz, const char* folder, TMonitorProc* = nullptr);

// Unpacks the entry that a name leads to ("A!E", "A/E") into a file that lives as long as the reader.
class TZiperReaderT {
public:
    // addZip: also looks into the archive named like the name's folder plus ".zip".
    // keepName: the file keeps its name, else it is "temp" with the entry's extension.
    // folder: where a private folder for it is made; "" and ".": the temporary folder.
    TZiperReaderT(const TStringNomFitx& path, bool addZip, bool keepName, const char* folder);
    ~TZiperReaderT();
    TZiperReaderT(const TZiperReaderT&) = delete;
    TZiperReaderT& operator=(const TZiperReaderT&) = delete;

    bool abierto = false;
    TStringNomFitx zipName, nom_fitx;  // the archive; the unpacked file

private:
    TStringNomFitx folder_;
};
