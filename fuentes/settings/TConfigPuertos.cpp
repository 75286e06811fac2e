#include "settings/TConfigPuertos.h"

#include <memory>

#include "files/ini/TConfiguracion.h"
#include "files/translations/TIdiomaDef.h"

static constexpr int max_puertos = 4;

static DString Clave(int i) {
    DString t("config");
    return t << i;
}

bool TConfigPuerto::Lee(int i) {
    DString linea;
    almacen->GetValorStr("Com", Clave(i), linea);
    VectorS<DString> campos;
    linea.Separa_En_Palabras(",", campos);
    const int n = campos.Numero();
    if (n < 8) return false;
    puerto = puerto_inicial = campos[1].atoi();
    protocolo = campos[2].atoi();
    velocidad = campos[3].atoi();
    puerto_aux = campos[4].atoi();
    puerto_aux2 = campos[5].atoi();
    datum = campos[6].atoi();
    dif_altura = campos[7].atof();
    if (n >= 10) {
        nombre_protocolo = campos[8];
        altura_elipsoide = campos[9].atoi() != 0;
        protocolo = 0;
    }
    if (n >= 11) velocidad_aux = campos[10].atoi();
    return true;
}

void TConfigPuerto::Guarda(int i) {
    DString linea("1,"), nombre(nombre_protocolo), altura;
    nombre.Sustituye(',', ' ');
    altura.Print_Float_NoZeros(dif_altura);
    linea << puerto << ',' << protocolo << ',' << velocidad << ',' << puerto_aux << ',' << puerto_aux2 << ','
          << datum << ',' << altura << ',' << nombre << ',' << altura_elipsoide;
    // Behind an empty name it would be taken for another field.
    if (velocidad_aux > 0 && nombre.strlen()) linea << ',' << velocidad_aux;
    almacen->SetValorStr("Com", Clave(i), linea);
}

DString TConfigPuerto::Descripcion() const {
    const char* nombre = nombre_protocolo;
    if (!*nombre && NombreProtocolo) nombre = NombreProtocolo(protocolo);
    DString t;
    t.Dsprintf(PtrIdiomaDef->Comunicaciones[25], nombre ? nombre : "");  // "Protocol %s,"
    t << ' ';
    switch (puerto) {
        case PUERTO_Internet:
            return t << "Internet";
        case PUERTO_Automatico:
            return t << PtrIdiomaDef->DudazUZI[100];  // "Detect automatically"
        case PUERTO_USB:
            return t << "USB";
        default:
            return t << "COM" << puerto + 1;
    }
}

TConfigPuertos::TConfigPuertos(TConfiguracion& almacen)
    : Num_Puerto_Extra(true, "Com", "Num_Puerto_Extra", almacen, -1),
      ConfigReadOnly(true, "Com", "ConfigReadOnly", almacen),
      total_puertos(true, "Com", "total_puertos", almacen, 1),
      almacen_(almacen),
      puertos_(5, 5) {}

void TConfigPuertos::Lee() {
    if (total_puertos > max_puertos) total_puertos = max_puertos;
    puertos_.Vacia();
    for (int i = 0; i < total_puertos; ++i) {
        auto p = std::make_unique<TConfigPuerto>(&almacen_);
        if (p->Lee(i)) puertos_.Anyade(p.release(), i);
    }
    (*this)[0];
}

void TConfigPuertos::Guarda() {
    total_puertos = std::min(puertos_.Numero(), max_puertos);
    for (int i = 0; i < total_puertos; ++i) {
        if (puertos_.Existe(i)) {
            puertos_[i].almacen = &almacen_;
            puertos_[i].Guarda(i);
        } else {
            almacen_.SetValorStr("Com", Clave(i), "");
        }
    }
}

TConfigPuerto& TConfigPuertos::operator[](int i) {
    if (!puertos_.Existe(i)) puertos_.Anyade(new TConfigPuerto(&almacen_), i);
    return puertos_[i];
}

int TConfigPuertos::Anyade(TConfigPuerto& puerto, int i) {
    if (i >= 0) puertos_.Elimina_sinDesp(i);
    i = puertos_.Anyade(puerto, i);
    Guarda();
    return i;
}

void TConfigPuertos::Elimina(int i) {
    puertos_.Elimina_sinDesp(i);  // the others keep their numbers
    Guarda();
}

void TConfigPuertos::Solo_1_Puerto(TConfigPuerto& puerto) {
    auto copia = std::make_unique<TConfigPuerto>(puerto);  // it may be one of the list
    puertos_.Vacia();
    puertos_.Anyade(copia.release(), 0);
    Guarda();
}

void TConfigPuertos::SetConfigComm(int i, DString& puerto, DString& protocolo, int velocidad) {
    if (Existe(i)) {
        TConfigPuerto& p = puertos_[i];
        p.puerto = Dstrncmpi(puerto, "com", 3) ? 0 : std::max(atoi(puerto.c_str() + 3) - 1, 0);
        if (!puerto.Strcmpi("usb")) p.puerto = PUERTO_USB;
        p.nombre_protocolo = protocolo;
        p.velocidad = velocidad;
        p.protocolo = TConfigPuerto::BuscaProtocolo ? TConfigPuerto::BuscaProtocolo(protocolo) : 0;
    }
    Guarda();
}
