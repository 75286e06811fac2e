#include "settings/TConfigPuertos.h"

#include <memory>

#include "base/SerialDevices.h"
#include "files/ini/TConfiguracion.h"
#include "files/translations/TIdiomaDef.h"
#include "settings/ProtocolNames.h"

static constexpr int kMaxPorts = 4;
static constexpr int kNoPort = -1;  // the user has chosen none, but other settings of the device
static constexpr const char* kNoPortText = "-";

static DString Key(int i) {
    DString t("config");
    return t << i;
}

const char* ShownProtocolName(const char* name) {
    // "Auto-Detect"
    return Dstrcmpi(name, "Auto-Detect") == 0 ? PtrIdiomaDef->Comunicaciones[101] : name;
}

static VectorS<DString> Fields(TConfiguracion& store, int i) {
    DString linea;
    store.GetValorStr("Com", Key(i), linea);
    VectorS<DString> campos;
    linea.Separa_En_Palabras(",", campos);
    return campos;
}

static bool IsRecord(const VectorS<DString>& campos) { return campos.Numero() >= 8; }

bool TConfigPuerto::Lee(int i) {
    const VectorS<DString> campos = Fields(*store, i);
    if (!IsRecord(campos)) return false;
    const int n = campos.Numero();
    const bool chosen = !(campos[1] == kNoPortText);
    puerto = firstPort = campos[1].atoi();
    if (!chosen && i > 0) puerto = kNoPort;
    protocol = campos[2].atoi();
    velocidad = campos[3].atoi();
    auxPort = campos[4].atoi();
    auxPort2 = campos[5].atoi();
    datum = campos[6].atoi();
    altitudeOffset = campos[7].atof();
    if (n >= 10) {
        protocolName = campos[8];
        ellipsoidAltitude = campos[9].atoi() != 0;
        protocol = 0;
    }
    if (n >= 11) auxSpeed = campos[10].atoi();
    return chosen;
}

void TConfigPuerto::Guarda(int i) {
    DString linea("1,"), nombre(protocolName), altura;
    nombre.Sustituye(',', ' ');
    altura.Print_Float_NoZeros(altitudeOffset);
    puerto == kNoPort ? linea << kNoPortText : linea << puerto;
    linea << ',' << protocol << ',' << velocidad << ',' << auxPort << ',' << auxPort2 << ',' << datum << ','
          << altura << ',' << nombre << ',' << ellipsoidAltitude;
    // Behind an empty name it would be taken for another field.
    if (auxSpeed > 0 && nombre.strlen()) linea << ',' << auxSpeed;
    store->SetValorStr("Com", Key(i), linea);
}

DString TConfigPuerto::Descripcion() const {
    const char* nombre = protocolName;
    if (!*nombre && ProtocolName) nombre = ProtocolName(protocol);
    DString t;
    t.Dsprintf(PtrIdiomaDef->Comunicaciones[25], nombre ? ShownProtocolName(nombre) : "");  // "Protocol %s,"
    t << ' ';
    switch (puerto) {
        case PORT_Internet:
            return t << "Internet";
        case PORT_Automatic:
            return t << PtrIdiomaDef->DudazUZI[100];  // "Detect automatically"
        case PORT_USB:
            return t << "USB";
        default:
            return t << SerialDeviceName(puerto).c_str();
    }
}

TConfigPuertos::TConfigPuertos(TConfiguracion& store)
    : Num_Puerto_Extra(true, "Com", "Num_Puerto_Extra", store, -1),
      ConfigReadOnly(true, "Com", "ConfigReadOnly", store),
      total_puertos(true, "Com", "total_puertos", store, 1),
      store_(store),
      ports_(5, 5) {}

void TConfigPuertos::Lee() {
    if (total_puertos > kMaxPorts) total_puertos = kMaxPorts;
    ports_.Vacia();
    for (int i = 0; i < total_puertos; ++i) {
        auto p = std::make_unique<TConfigPuerto>(&store_);
        if (p->Lee(i) || IsRecord(Fields(store_, i))) ports_.Anyade(p.release(), i);
    }
    (*this)[0];
}

// Until its port is chosen, the GPS is looked for on all, also when something else is stored.
void TConfigPuertos::Guarda() {
    const bool unchosen = (*this)[0].puerto == 0 && !TConfigPuerto(&store_).Lee(0);
    if (unchosen) ports_[0].puerto = kNoPort;
    total_puertos = std::min(ports_.Numero(), kMaxPorts);
    for (int i = 0; i < total_puertos; ++i) {
        if (ports_.Existe(i)) {
            ports_[i].store = &store_;
            ports_[i].Guarda(i);
        } else {
            store_.SetValorStr("Com", Key(i), "");
        }
    }
    if (unchosen) ports_[0].puerto = 0;
}

TConfigPuerto& TConfigPuertos::operator[](int i) {
    if (!ports_.Existe(i)) {
        ports_.Anyade(new TConfigPuerto(&store_), i);
        if (i > 0) ports_[i].puerto = kNoPort;
    }
    return ports_[i];
}

int TConfigPuertos::Anyade(TConfigPuerto& puerto, int i) {
    if (i >= 0) ports_.Elimina_sinDesp(i);
    i = ports_.Anyade(puerto, i);
    Guarda();
    return i;
}

void TConfigPuertos::Elimina(int i) {
    ports_.Elimina_sinDesp(i);  // the others keep their numbers
    Guarda();
}

void TConfigPuertos::Solo_1_Puerto(TConfigPuerto& puerto) {
    auto copia = std::make_unique<TConfigPuerto>(puerto);  // it may be one of the list
    ports_.Vacia();
    ports_.Anyade(copia.release(), 0);
    Guarda();
}

void TConfigPuertos::SetConfigComm(int i, DString& puerto, DString& protocol, int velocidad) {
    if (Existe(i)) {
        TConfigPuerto& p = ports_[i];
        p.puerto = Dstrncmpi(puerto, "com", 3) ? 0 : std::max(atoi(puerto.c_str() + 3) - 1, 0);
        if (!puerto.Strcmpi("usb")) p.puerto = PORT_USB;
        p.protocolName = protocol;
        p.velocidad = velocidad;
        p.protocol = TConfigPuerto::FindProtocol ? TConfigPuerto::FindProtocol(protocol) : 0;
        p.Guarda(i);  // the port is chosen
    }
    Guarda();
}
