#include "files/ini/StoredSecret.h"

#include "files/TFicheroZKV.h"
#include "files/codecs/TCryptZKV.h"

DString ClearSecret(const DString& stored, const std::string& folder) {
    if (!TCryptZKV::LooksEncrypted(stored)) return stored;
    TFicheroZKV file;
    DString key, clear;
    if (file.Abre((folder + "/gps.key").c_str(), TFicheroZKV::MF_Read | TFicheroZKV::MF_Binary))
        file.Lee_Todo_Str(key);
    TCryptZKV cipher("TwoFish");
    cipher.Carga_Llave(key);
    if (!cipher.Desencripta(stored, clear) || !clear.View().starts_with(kStoredSecretMark)) return {};
    return clear.SubString(int(kStoredSecretMark.size()));
}
