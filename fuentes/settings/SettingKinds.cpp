#include "settings/SettingKinds.h"

#include "files/codecs/TCryptZKV.h"
#include "files/ini/StoredSecret.h"
#include "settings/SettingsKey.h"

TcoordConfig& TcoordConfig::operator=(const TPuntoCoord& p) {
    DString texto;
    p.Graba_Str(texto, ",", PROY_LatLon);
    TstringConfig::operator=(texto);
    return *this;
}

TcoordConfig::operator TPuntoCoord() {
    TPuntoCoord p;
    if (!p.Lee_Str(d_str(), ",", PROY_LatLon)) p = TPuntoCoord();
    p.alt = -9999;
    return p;
}

TVecStringConfig::TVecStringConfig(bool linked, const char* sec, const char* clave, TConfiguracion& store,
                                   const char* defecto, int capacity)
    : TstringConfig(linked, sec, clave, store, defecto), list_(capacity) {}

void TVecStringConfig::ActuVect() const {
    const ChangeScope change(*this);
    const char* texto = cc_str();
    if (read_ == texto) return;
    read_ = texto;
    list_.Vacia();
    read_.Separa_En_Palabras(",", list_);
}

int TVecStringConfig::Numero() const {
    ActuVect();
    return list_.Numero();
}

const char* TVecStringConfig::operator[](int i) const {
    ActuVect();
    return list_[i].c_str();
}

TModoOrdenarElems::TModoOrdenarElems(const char* sec, const char* campo, const char* sentido,
                                     const char* coords, const char* kind, TConfiguracion& store, int defecto)
    : Campo(true, sec, campo, store, defecto),
      Direction(true, sec, sentido, store, 1),
      Coords(true, sec, coords, store),
      KindPos(true, sec, kind, store, -1) {}

void TModoOrdenarElems::Set(int campo, int sentido, TPuntoCoord* coords, int kind) {
    Campo = campo;
    Direction = sentido;
    if (coords) Coords = *coords;
    KindPos = kind;
}

static TCryptZKV SecretCipher() {
    TCryptZKV cipher("TwoFish");
    cipher.Carga_Llave(SettingsKey().c_str());
    return cipher;
}

void TCryptStringConfig::SetValorStr(const char* texto, bool write) {
    const ChangeScope change(*this);
    if (write) ReadVal2();
    if (Value == texto && (!*texto || TCryptZKV::LooksEncrypted(Value))) return;
    DString encrypted;
    if (!write) {
        encrypted = texto;
    } else if (*texto) {
        DString plain(kStoredSecretMark.data(), kStoredSecretMark.size());
        if (!SecretCipher().Encripta(plain << texto, encrypted)) return;
    }
    plain_ = "";
    Value = encrypted;
    if (write) Write(Value);
}

const char* TCryptStringConfig::cc_str() const {
    const ChangeScope change(*this);
    ReadVal2();
    DecryptVal();
    return plain_.c_str();
}

void TCryptStringConfig::DecryptVal() const {
    const ChangeScope change(*this);
    if (plain_.strlen() || !Value.strlen()) return;
    DString plain;
    if (!TCryptZKV::LooksEncrypted(Value)) {
        if (acceptsPlain_) plain_ = Value;
    } else if (SecretCipher().Desencripta(Value, plain) && plain.View().starts_with(kStoredSecretMark)) {
        plain_ = plain.SubString(kStoredSecretMark.size());
    }
    if (!plain_.strlen()) const_cast<TCryptStringConfig*>(this)->Value = "";
}

void TCryptStringConfig::EncryptPlain() {
    const ChangeScope change(*this);
    ReadVal2();
    if (acceptsPlain_ && Value.strlen() && !TCryptZKV::LooksEncrypted(Value)) *this = d_str();
}

// "SIZE,WEIGHT,ITALIC,UNDERLINE,FACE"
void TFontConfig::Lee() const {
    const char* texto = cc_str();
    if (read_ == texto && read_.strlen()) return;
    read_ = texto;
    source_.Create("Arial", -13, 1, false);
    const TPalabrasStr campos(std::as_const(read_), ",", 5, true);
    if (campos.Numero < 5) return;
    source_.Create(campos[4], atoi(campos[0]), 1, false);
    source_.lfWeight = atoi(campos[1]);
    source_.lfItalic = atoi(campos[2]) != 0;
    source_.lfUnderline = atoi(campos[3]) != 0;
}

TFontIG TFontConfig::f() const {
    const ChangeScope change(*this);
    Lee();
    return source_;
}

TFontIG& TFontConfig::f2() {
    const ChangeScope change(*this);
    Lee();
    return source_;
}

TFontConfig& TFontConfig::operator=(const TFontIG& fuente) {
    const ChangeScope change(*this);
    DString texto;
    texto << fuente.lfHeight << ',' << fuente.lfWeight << ',' << int(fuente.lfItalic) << ','
          << int(fuente.lfUnderline) << ',' << fuente.GetName();
    source_ = fuente;
    TstringConfig::operator=(texto);
    read_ = cc_str();
    return *this;
}

void TFontConfig::SetFontSize(int alto) {
    TFontIG fuente = f();
    fuente.lfHeight = alto;
    *this = fuente;
}
