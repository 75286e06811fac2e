#include "files/ini/StoredSecret.h"

#include "files/TFicheroZKV.h"
#include "files/codecs/TCryptZKV.h"

DString ClearSecret(const DString& stored, const std::string& folder) {
    if (!TCryptZKV::PareceCifrado(stored)) return stored;
    TFicheroZKV file;
    DString key, clear;
    if (file.Abre((folder + "/gps.key").c_str(), TFicheroZKV::MF_Lee | TFicheroZKV::MF_Binario))
        file.Lee_Todo_Str(key);
    TCryptZKV cipher("TwoFish");
    cipher.Carga_Llave(key);
    if (!cipher.Desencripta(stored, clear) || !clear.Vista().starts_with(StoredSecretMark)) return {};
    return clear.SubString(int(StoredSecretMark.size()));
}
