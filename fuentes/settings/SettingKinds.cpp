#include "settings/SettingKinds.h"

#include "files/codecs/TCryptZKV.h"
#include "files/ini/StoredSecret.h"
#include "settings/SettingsKey.h"

TcoordConfig& TcoordConfig::operator=(const TPuntoCoord& p) {
    DString text;
    p.Graba_Str(text, ",", PROY_LatLon);
    TstringConfig::operator=(text);
    return *this;
}

TcoordConfig::operator TPuntoCoord() {
    TPuntoCoord p;
    if (!p.Lee_Str(d_str(), ",", PROY_LatLon)) p = TPuntoCoord();
    p.alt = -9999;
    return p;
}

TVecStringConfig::TVecStringConfig(bool linked, const char* sec, const char* key, TConfiguracion& store,
                                   const char* fallback, int capacity)
    : TstringConfig(linked, sec, key, store, fallback), list_(capacity) {}

void TVecStringConfig::ActuVect() const {
    const ChangeScope change(*this);
    const char* text = cc_str();
    if (read_ == text) return;
    read_ = text;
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

TModoOrdenarElems::TModoOrdenarElems(const char* sec, const char* field, const char* direction,
                                     const char* coords, const char* kind, TConfiguracion& store,
                                     int fallback)
    : Campo(true, sec, field, store, fallback),
      Direction(true, sec, direction, store, 1),
      Coords(true, sec, coords, store),
      KindPos(true, sec, kind, store, -1) {}

void TModoOrdenarElems::Set(int field, int direction, TPuntoCoord* coords, int kind) {
    Campo = field;
    Direction = direction;
    if (coords) Coords = *coords;
    KindPos = kind;
}

static TCryptZKV SecretCipher() {
    TCryptZKV cipher("TwoFish");
    cipher.Carga_Llave(SettingsKey().c_str());
    return cipher;
}

void TCryptStringConfig::SetValorStr(const char* text, bool write) {
    const ChangeScope change(*this);
    if (write) ReadVal2();
    if (Value == text && (!*text || TCryptZKV::LooksEncrypted(Value))) return;
    DString encrypted;
    if (!write) {
        encrypted = text;
    } else if (*text) {
        DString plain(kStoredSecretMark.data(), kStoredSecretMark.size());
        if (!SecretCipher().Encripta(plain << text, encrypted)) return;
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
    const char* text = cc_str();
    if (read_ == text && read_.strlen()) return;
    read_ = text;
    source_.Create("Arial", -13, 1, false);
    const TPalabrasStr fields(std::as_const(read_), ",", 5, true);
    if (fields.Numero < 5) return;
    source_.Create(fields[4], atoi(fields[0]), 1, false);
    source_.lfWeight = atoi(fields[1]);
    source_.lfItalic = atoi(fields[2]) != 0;
    source_.lfUnderline = atoi(fields[3]) != 0;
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

TFontConfig& TFontConfig::operator=(const TFontIG& source) {
    const ChangeScope change(*this);
    DString text;
    text << source.lfHeight << ',' << source.lfWeight << ',' << int(source.lfItalic) << ','
         << int(source.lfUnderline) << ',' << source.GetName();
    source_ = source;
    TstringConfig::operator=(text);
    read_ = cc_str();
    return *this;
}

void TFontConfig::SetFontSize(int height) {
    TFontIG source = f();
    source.lfHeight = height;
    *this = source;
}
