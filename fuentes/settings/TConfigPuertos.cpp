/*
 * Keeps the device records as lines of comma-separated fields in section "Com", under "config0" to
 * "config3". `Lee` builds the list from them and `Guarda` writes it back, with gaps for free
 * numbers; changes to the list go through `Guarda`. A port that is used only for a while is noted
 * in `passing_ports` beside the usual one, so that storing the list keeps the usual one in the
 * file and the other in use.
 */
#include "settings/TConfigPuertos.h"

#include <map>
#include <memory>

#include "base/SerialDevices.h"
#include "files/ini/TConfiguracion.h"
#include "files/translations/TIdiomaDef.h"
#include "settings/PassingPort.h"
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
    DString line;
    store.GetValorStr("Com", Key(i), line);
    VectorS<DString> fields;
    line.Separa_En_Palabras(",", fields);
    return fields;
}

// Eight fields reach as far as the altitude offset, the last one that `Lee` reads unconditionally.
static bool IsRecord(const VectorS<DString>& fields) { return fields.Numero() >= 8; }

// False doesn't mean that nothing was read: a record with "-" as its port fills the other members
// and still answers false.
bool TConfigPuerto::Lee(int i) {
    const VectorS<DString> fields = Fields(*store, i);
    if (!IsRecord(fields)) return false;
    const int n = fields.Numero();
    const bool chosen = !(fields[1] == kNoPortText);
    puerto = firstPort = fields[1].atoi();
    // For number 0 the "-" is read as port 0; the other numbers get `kNoPort`.
    if (!chosen && i > 0) puerto = kNoPort;
    protocol = fields[2].atoi();
    velocidad = fields[3].atoi();
    auxPort = fields[4].atoi();
    auxPort2 = fields[5].atoi();
    datum = fields[6].atoi();
    altitudeOffset = fields[7].atof();
    // From ten fields on the name decides and the protocol number is cleared. In a shorter line
    // the number read above stands.
    if (n >= 10) {
        protocolName = fields[8];
        ellipsoidAltitude = fields[9].atoi() != 0;
        protocol = 0;
    }
    if (n >= 11) auxSpeed = fields[10].atoi();
    return chosen;
}

// By the number of the settings.
struct PassingPort {
    int usual, now;
};
static std::map<int, PassingPort> passing_ports;

void UsePortMeanwhile(TConfigPuerto& settings, int i, int port) {
    // A second change keeps the first usual port: from 2 to 5 and then to 7, the note becomes
    // usual 2, now 7. If `puerto` is no longer the noted one, somebody has set it since, and it
    // counts as the usual port.
    const auto known = passing_ports.find(i);
    const bool goes_on = known != passing_ports.end() && known->second.now == settings.puerto;
    passing_ports[i] = {goes_on ? known->second.usual : settings.puerto, port};
    settings.puerto = port;
}

void TConfigPuerto::Guarda(int i) {
    // Storing a record directly makes its present port the usual one.
    passing_ports.erase(i);
    DString line("1,"), name(protocolName), height;
    // A comma in the name would move all fields behind it.
    name.Sustituye(',', ' ');
    height.Print_Float_NoZeros(altitudeOffset);
    puerto == kNoPort ? line << kNoPortText : line << puerto;
    line << ',' << protocol << ',' << velocidad << ',' << auxPort << ',' << auxPort2 << ',' << datum << ','
         << height << ',' << name << ',' << ellipsoidAltitude;
    // Behind an empty name it would be taken for another field.
    if (auxSpeed > 0 && name.strlen()) line << ',' << auxSpeed;
    store->SetValorStr("Com", Key(i), line);
}

DString TConfigPuerto::Descripcion() const {
    const char* name = protocolName;
    // The number is looked up only without a stored name, and once the devices have filled the
    // pointer. The answer may be null, which the next step shows as an empty text.
    if (!*name && ProtocolName) name = ProtocolName(protocol);
    DString t;
    t.Dsprintf(PtrIdiomaDef->Comunicaciones[25], name ? ShownProtocolName(name) : "");  // "Protocol %s,"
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
        // The second test keeps a record whose port is "-", with its other settings. Any other
        // line leaves the number free.
        if (p->Lee(i) || IsRecord(Fields(store_, i))) ports_.Anyade(p.release(), i);
    }
    (*this)[0];
}

// Until its port is chosen, the GPS is looked for on all, also when something else is stored.
void TConfigPuertos::Guarda() {
    // Port 0 may be COM1 or no choice at all, and only the stored line tells which. A fresh record
    // reads it, so the one in use isn't changed.
    const bool unchosen = (*this)[0].puerto == 0 && !TConfigPuerto(&store_).Lee(0);
    if (unchosen) ports_[0].puerto = kNoPort;
    total_puertos = std::min(ports_.Numero(), kMaxPorts);
    for (int i = 0; i < total_puertos; ++i) {
        if (ports_.Existe(i)) {
            // A record that was handed in may have been made without a store.
            ports_[i].store = &store_;
            // Taken out first, because the record's own `Guarda` erases the note. With usual 2 and
            // now 5, 2 is written, then `UsePortMeanwhile` puts 5 back and notes the pair again.
            const auto passing = passing_ports.extract(i);
            const int port = ports_[i].puerto;
            const bool passes = passing && passing.mapped().now == port;
            if (passes) ports_[i].puerto = passing.mapped().usual;
            ports_[i].Guarda(i);
            if (passes) UsePortMeanwhile(ports_[i], i, port);
        } else {
            // An empty line is no record, so `Lee` finds the number free again.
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

int TConfigPuertos::Anyade(TConfigPuerto& port, int i) {
    if (i >= 0) ports_.Elimina_sinDesp(i);
    i = ports_.Anyade(port, i);
    Guarda();
    return i;
}

void TConfigPuertos::Elimina(int i) {
    ports_.Elimina_sinDesp(i);  // the others keep their numbers
    Guarda();
}

void TConfigPuertos::Solo_1_Puerto(TConfigPuerto& port) {
    auto copy = std::make_unique<TConfigPuerto>(port);  // it may be one of the list
    ports_.Vacia();
    ports_.Anyade(copy.release(), 0);
    Guarda();
}

void TConfigPuertos::SetConfigComm(int i, DString& port, DString& protocol, int speed) {
    if (Existe(i)) {
        TConfigPuerto& p = ports_[i];
        // "COM3" becomes 2. The lower limit keeps "COM0" from becoming -1, which is `kNoPort`.
        p.puerto = Dstrncmpi(port, "com", 3) ? 0 : std::max(atoi(port.c_str() + 3) - 1, 0);
        if (!port.Strcmpi("usb")) p.puerto = PORT_USB;
        p.protocolName = protocol;
        p.velocidad = speed;
        p.protocol = TConfigPuerto::FindProtocol ? TConfigPuerto::FindProtocol(protocol) : 0;
        // This must come before the list is stored: "COM1" is port 0, which the list's `Guarda`
        // would write as "-" if no chosen port were stored yet.
        p.Guarda(i);  // the port is chosen
    }
    Guarda();
}
