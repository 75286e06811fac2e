// The rows that choose a device's port, protocol and speed.
#include "devices/TListaProtocolos.h"
#include "devices/ports/TListaPuertosCOMM.h"
#include "files/translations/TIdiomaDef.h"
#include "navigation/LiveModes.h"
#include "settings/ProtocolNames.h"
#include "settings/TConfig.h"
#include "view/options/SpecialRows.h"

namespace {

// A reference into the settings, so what the Choose functions assign through it is in force before
// it is saved.
TConfigPuerto& SettingsOf(const TCampoConfigRaro& row) { return Config->puertos[row.aux]; }

bool Saved() {
    Config->puertos.Guarda();
    return true;
}

// ---- The port

constexpr int kNoPort = -1;  // no port has this number

// Reads the ports again each time the list is asked for, so a device plugged in meanwhile can
// appear. The flag spares ShowPort a second reading. The GPS gets no "Not set" choice.
bool ListPorts(TCampoConfigRaro& row, VectorP<TValCampo>& choices) {
    ListaPuertosCOM->Recalcula();
    row.portsRead = true;
    if (row.aux != PORT_Gps)
        choices.Anyade(new TValCampo(kNoPort, PtrIdiomaDef->Mapas[164], nullptr));  // "Not set"
    // "Detect automatically"
    choices.Anyade(new TValCampo(PORT_Automatic, PtrIdiomaDef->DudazUZI[100], nullptr));
    for (const TDescPuertoSerie& port : ListaPuertosCOM->Ports())
        choices.Anyade(new TValCampo(port.numero, port.GetStrComDesc(), nullptr));
    return true;
}

bool ShowPort(TCampoConfigRaro& row, TValCampo& value, bool) {
    // Only the first showing of a row reads the ports; exchange sets the flag and gives its former
    // value.
    if (!std::exchange(row.portsRead, true)) ListaPuertosCOM->Recalcula();
    // For devices other than the GPS, the result of Lee decides between "Not set" and this port.
    // Lee works on a temporary copy, so asking does not alter the settings in use.
    const int port = SettingsOf(row).puerto;
    // The GPS itself is looked for on the first port until another one is chosen.
    if (row.aux != PORT_Gps && !TConfigPuerto(SettingsOf(row)).Lee(row.aux)) {
        value.valor = kNoPort, value.texto = PtrIdiomaDef->Mapas[164];  // "Not set"
        return true;
    }
    value.valor = port;
    // "Detect automatically"
    if (port == PORT_Automatic)
        value.texto = PtrIdiomaDef->DudazUZI[100];
    else if (port == PORT_Internet)
        value.texto = "Internet";
    else
        value.texto = ListaPuertosCOM->NameOf(port);
    return true;
}

bool ChoosePort(TCampoConfigRaro& row, TValCampo& value, DString&) {
    const int port = SettingsOf(row).puerto = int(value.valor);
    SettingsOf(row).Guarda(row.aux);  // also the first one is chosen now
    DString path;
    ListaPuertosCOM->GetStrPort(port, path);
    // A negative number, such as the -1 of "Not set", leaves the former description in place.
    if (port >= 0) Config->Com.DescripcionPuerto = path;
    return Saved();
}

// ---- The protocol

bool ListProtocols(TCampoConfigRaro&, VectorP<TValCampo>& choices) {
    // The value is the place in the whole list, hidden protocols included: if only the first and
    // third are public, the choices are 0 and 2.
    for (int i = 0; i < LProtocolos->Numero(); i++)
        if (TProtocolo& protocol = (*LProtocolos)[i]; protocol.Publico())
            choices.Anyade(new TValCampo(i, ShownProtocolName(protocol.NomProtocolo), nullptr));
    return true;
}

// The name is translated for showing only; the number is looked up with the protocol's own name.
bool ShowProtocol(TCampoConfigRaro& row, TValCampo& value, bool) {
    const DString name = LProtocolos->Of(SettingsOf(row)).NomProtocolo;
    value.texto = ShownProtocolName(name);
    value.valor = LProtocolos->BuscaNom(name);
    return true;
}

// ---- The speed

struct Speeds {
    // If 4800 and 9600 are offered and the settings hold 9600, `shown` is 9600 and `chosen` true.
    // If they hold 19200, `shown` stays as Obten_Velocidades left it and `chosen` is false.
    explicit Speeds(const TConfigPuerto& settings) {
        DString remark;
        LProtocolos->Of(settings).Obten_Velocidades(offered, shown, remark);
        for (const int speed : offered)
            if (speed == settings.velocidad) shown = speed, chosen = true;
        if (!offered.Numero()) shown = settings.velocidad;  // any may be typed
    }

    VectorS<int> offered;
    int shown = 0;
    bool chosen = false;  // by the user
};

// A speed that the new protocol doesn't offer gives way to its usual one.
bool ChooseProtocol(TCampoConfigRaro& row, TValCampo& value, DString&) {
    TConfigPuerto& settings = SettingsOf(row);
    // The given text stays as the name if no protocol is shown under it; otherwise the loop
    // replaces it with the protocol's own name.
    settings.protocolName = value.texto;
    for (int i = 0; i < LProtocolos->Numero(); i++)  // settings keep its own name
        if (const DString& name = (*LProtocolos)[i].NomProtocolo; value.texto == ShownProtocolName(name))
            settings.protocolName = name;
    // Must come after the name is set, since the speeds are looked up by these settings. With
    // nothing offered, the former speed is kept.
    if (const Speeds speeds(settings); speeds.offered.Numero() && !speeds.chosen)
        settings.velocidad = TProtocolo::kAnyBaud;
    return Saved();
}

// False when there is nothing to choose from, as with a protocol whose speed is typed.
bool ListSpeeds(TCampoConfigRaro& row, VectorP<TValCampo>& choices) {
    const Speeds speeds(SettingsOf(row));
    for (const int speed : speeds.offered) choices.Anyade(new TValCampo(speed, DString() << speed, nullptr));
    return choices.Numero() > 0;
}

// Zero or less is shown as "Automatic", though the value itself is passed on unchanged.
bool ShowSpeed(TCampoConfigRaro& row, TValCampo& value, bool) {
    const int speed = Speeds(SettingsOf(row)).shown;
    value.valor = speed;
    value.texto = speed > 0 ? DString() << speed : DString(PtrIdiomaDef->Opciones[429]);  // "Automatic"
    return true;
}

// The speed is taken as it comes, without comparing it with those offered.
bool ChooseSpeed(TCampoConfigRaro& row, TValCampo& value, DString&) {
    SettingsOf(row).velocidad = int(value.valor);
    return Saved();
}

}  // namespace

// The null at the end means that these rows add no condition of their own for being visible.
void AddPortRows(OptionRows& rows) {
    rows[ROW_Port] = {ListPorts, ShowPort, ChoosePort, nullptr};
    rows[ROW_Protocol] = {ListProtocols, ShowProtocol, ChooseProtocol, nullptr};
    rows[ROW_PortSpeed] = {ListSpeeds, ShowSpeed, ChooseSpeed, nullptr};
}
