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

TVecStringConfig::TVecStringConfig(bool ligado, const char* sec, const char* clave, TConfiguracion& almacen,
                                   const char* defecto, int capacidad)
    : TstringConfig(ligado, sec, clave, almacen, defecto), lista_(capacidad) {}

void TVecStringConfig::ActuVect() const {
    const Cambio cambio(*this);
    const char* texto = cc_str();
    if (leido_ == texto) return;
    leido_ = texto;
    lista_.Vacia();
    leido_.Separa_En_Palabras(",", lista_);
}

int TVecStringConfig::Numero() const {
    ActuVect();
    return lista_.Numero();
}

const char* TVecStringConfig::operator[](int i) const {
    ActuVect();
    return lista_[i].c_str();
}

TModoOrdenarElems::TModoOrdenarElems(const char* sec, const char* campo, const char* sentido,
                                     const char* coords, const char* kind, TConfiguracion& almacen,
                                     int defecto)
    : Campo(true, sec, campo, almacen, defecto),
      Sentido(true, sec, sentido, almacen, 1),
      Coords(true, sec, coords, almacen),
      KindPos(true, sec, kind, almacen, -1) {}

void TModoOrdenarElems::Set(int campo, int sentido, TPuntoCoord* coords, int kind) {
    Campo = campo;
    Sentido = sentido;
    if (coords) Coords = *coords;
    KindPos = kind;
}

static TCryptZKV Cifrador() {
    TCryptZKV cifrador("TwoFish");
    cifrador.Carga_Llave(Llave_Ajustes().c_str());
    return cifrador;
}

void TCryptStringConfig::SetValorStr(const char* texto, bool escribir) {
    const Cambio cambio(*this);
    if (escribir) ReadVal2();
    if (Valor == texto && (!*texto || TCryptZKV::PareceCifrado(Valor))) return;
    DString cifrado;
    if (!escribir) {
        cifrado = texto;
    } else if (*texto) {
        DString claro(StoredSecretMark.data(), StoredSecretMark.size());
        if (!Cifrador().Encripta(claro << texto, cifrado)) return;
    }
    claro_ = "";
    Valor = cifrado;
    if (escribir) Escribe(Valor);
}

const char* TCryptStringConfig::cc_str() const {
    const Cambio cambio(*this);
    ReadVal2();
    DecryptVal();
    return claro_.c_str();
}

void TCryptStringConfig::DecryptVal() const {
    const Cambio cambio(*this);
    if (claro_.strlen() || !Valor.strlen()) return;
    DString claro;
    if (!TCryptZKV::PareceCifrado(Valor)) {
        if (admite_claro_) claro_ = Valor;
    } else if (Cifrador().Desencripta(Valor, claro) && claro.Vista().starts_with(StoredSecretMark)) {
        claro_ = claro.SubString(StoredSecretMark.size());
    }
    if (!claro_.strlen()) const_cast<TCryptStringConfig*>(this)->Valor = "";
}

void TCryptStringConfig::Cifra_Claro() {
    const Cambio cambio(*this);
    ReadVal2();
    if (admite_claro_ && Valor.strlen() && !TCryptZKV::PareceCifrado(Valor)) *this = d_str();
}

// "SIZE,WEIGHT,ITALIC,UNDERLINE,FACE"
void TFontConfig::Lee() const {
    const char* texto = cc_str();
    if (leido_ == texto && leido_.strlen()) return;
    leido_ = texto;
    fuente_.Create("Arial", -13, 1, false);
    const TPalabrasStr campos(std::as_const(leido_), ",", 5, true);
    if (campos.Numero < 5) return;
    fuente_.Create(campos[4], atoi(campos[0]), 1, false);
    fuente_.lfWeight = atoi(campos[1]);
    fuente_.lfItalic = atoi(campos[2]) != 0;
    fuente_.lfUnderline = atoi(campos[3]) != 0;
}

TFontIG TFontConfig::f() const {
    const Cambio cambio(*this);
    Lee();
    return fuente_;
}

TFontIG& TFontConfig::f2() {
    const Cambio cambio(*this);
    Lee();
    return fuente_;
}

TFontConfig& TFontConfig::operator=(const TFontIG& fuente) {
    const Cambio cambio(*this);
    DString texto;
    texto << fuente.lfHeight << ',' << fuente.lfWeight << ',' << int(fuente.lfItalic) << ','
          << int(fuente.lfUnderline) << ',' << fuente.GetName();
    fuente_ = fuente;
    TstringConfig::operator=(texto);
    leido_ = cc_str();
    return *this;
}

void TFontConfig::SetFontSize(int alto) {
    TFontIG fuente = f();
    fuente.lfHeight = alto;
    *this = fuente;
}
