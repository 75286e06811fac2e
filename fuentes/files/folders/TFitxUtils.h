#pragma once
#include "base/TStringNomFitx.h"
#include "base/TTemps.h"
#include "base/Vectors.h"

class TMonitorProc;

// What one does to whole files and folders: on disk, behind "FTP1:" names and, where one only reads, inside
// archives. Results tell whether it was done; reasons are appended to the error text. A monitor is started
// anew: give a TMonitorProcHijo when this is a part of a longer job.
struct TFitxUtils {
    using Nom = TStringNomFitx;

    static bool Verifica_Existencia_Archivo(const Nom& f);
    static bool Verifica_Existencia_Carpeta(const Nom& folder, bool create = false);
    static bool IsFileReadOnly(const Nom& f);
    static long long Tamanyo_Archivo_b(const Nom& f);           // 0 when missing
    static bool Check_FileSize2(const Nom& f, long long size);  // the low 32 bits are equal; a folder passes
    static bool Obten_Fecha(const Nom& f, TTemps& date);        // last change, UTC; empty when unknown

    // With its parents. `isFile`: the folder that holds this file.
    static bool Crea_Carpeta(const Nom& folder, bool isFile = false);
    static bool Remove_Directory(const Nom& folder);  // an empty one
    static bool Borra_Carpeta(const Nom& folder);     // with all it holds; links are not followed
    static bool Borra_Carpeta(const Nom& folder, DString& error, TMonitorProc*);
    static bool Delete_File(const Nom& f);         // false when missing
    static bool Delete_Files(const Nom& pattern);  // every file that matches; false when there was none

    static bool Move_File(const Nom& from, const Nom& to);  // a file or folder, over an existing file
    static bool Copy_File(const Nom& from, const Nom& to, bool = false);  // always over an existing file
    // Without `overwrite` an existing target stays, and that is true too.
    static bool Copy(const Nom& from, const Nom& to, DString& error, bool overwrite, TMonitorProc* = nullptr);
    static bool CopyFileEx_ZKV(const Nom& from, const Nom& to, TMonitorProc*, DString& error);
    // With all it holds, into an existing folder. The formats, with one "%s", show each file and the folder.
    static bool Copy_Carpeta(const Nom& from, const Nom& to, DString& error, bool overwrite,
                             TMonitorProc* = nullptr, const char* fileFormat = nullptr,
                             const char* headerFormat = nullptr);
    // The same for the files that match, or for one file; it makes the target.
    static bool XCopy(const Nom& from, const Nom& to, DString& error, bool overwrite, TMonitorProc* = nullptr,
                      const char* pattern = nullptr);
    static bool Backup_File(const Nom& from, const Nom& copy);  // a copy of the same size is left alone

    static int Num_Files_Carpeta(const Nom& folder);  // without its sub-folders
    static bool Files_Carpeta(const Nom& folder, VectorS<Nom>& files, bool subfolders);  // appends
    // All files of that name below `folder`, and at the same index the item of `folder2` that is named like
    // the folder which holds the file, whatever its extension, or an empty name.
    static bool Find_Files(const Nom& folder, const Nom& folder2, const char* name, VectorS<Nom>& files,
                           VectorS<Nom>& folders);
    static bool Find_Dir_In_Files(const Nom& file, const VectorS<Nom>& files, const VectorS<Nom>& folders,
                                  Nom& folder);

    // Free space, in KB, of the volume that holds the name, which needn't exist.
    static bool Disk_Free(const Nom& f, long long& kb);
    static bool Allow_Disk_Space(const Nom& f, unsigned kb);  // more than that is free; a server is asked
    static bool IsFilePermanentDisk(const Nom& f);  // on no removable disk, server or temporary folder
    // The mounted volumes; `all` joins them with ",".
    static bool GetLogicalDriveStringsB(VectorS<DString>& volumes, DString& all);
    static bool Show_File_Explorer(const Nom& f);  // shows it in the desktop's file browser

    // Copies a file out of an archive into the folder and takes the copy's name; other names stay as they
    // are. False: the name leads to no file.
    static bool ExtractFile(Nom& name, const char* folder);
    static void EmptyExtractedFiles(const char* folder);  // deletes those copies and nothing else

    static void FileSizeToString(long long bytes, DString& t);           // "2999 bytes", "3 KB", "3 MB"
    static DString Get_Text_Smart_Size(double size, bool inKb = false);  // "1.50 (GB)"
    // The format has four "%s": position, its unit, total, its unit.
    static void Text_Proceso_Smart_Size(TMonitorProc*, const char* format, DString& t, bool inKb = false);
    static const char* GetIdiomaMsgs1();  // "from"
    static const char* GetIdiomaMsgs2();  // "to"
};

// The first file of that name in the folder or below it, depth first.
bool Busca_Archivo_Carpetas(const TStringNomFitx& folder, const char* nameExt, TStringNomFitx& found);
