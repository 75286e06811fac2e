#pragma once
#include "base/TStringNomFitx.h"

// Keeps a file of MD5 signatures in the folder that files are copied to (a device's
// card, a backup), so that a later look tells whether the copies are whole.
// The bodies stand in files/. `ext` null means every file.
struct TVarnoUtils {
    using Nom = const TStringNomFitx&;

    static void Crear_Signatures_File(Nom dir);  // starts it
    static void Add_Item_Signatures_File(Nom f);
    static void Add_Item_Signatures_Folder(Nom dir, const char* ext);
    static bool Check_File_Signature(Nom from, Nom copy, Nom signaturesFolder, DString& error);
    static bool Check_Folder_Signature(Nom from, Nom copy, Nom signaturesFolder, DString& error,
                                       const char* ext, int levels);

    static void Set_Backup_Folder_Base_File(Nom dir);  // base folder of the current device backup
    static TStringNomFitx Get_Backup_Folder_Base_File();
};
