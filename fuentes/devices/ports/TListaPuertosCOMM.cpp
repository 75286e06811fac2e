/*
 * Keeps the list of ports behind a mutex. Recalcula replaces it as a whole, and the queries work
 * on a copy from Ports(), so a port found in it stays valid during the call. As Ports() takes the
 * lock itself, no method may call it while holding mutex_.
 */
#include "devices/ports/TListaPuertosCOMM.h"

#include "base/SerialDevices.h"
#include "settings/TConfig.h"

TListaPuertosCOMM* const ListaPuertosCOM = new TListaPuertosCOMM;  // outlives every thread

void TListaPuertosCOMM::Recalcula() {
    std::vector<TDescPuertoSerie> ports;
    const auto add = [&](int number, const char* text) { ports.push_back({number, text}); };
    // A number is only a place in the list: when the first of two devices goes, the second changes
    // from 1 to 0.
    for (const std::string& path : SerialDevices()) add(int(ports.size()), path.c_str());
    add(PORT_USB, "USB");
    const std::lock_guard lock(mutex_);
    ports_ = std::move(ports);
}

std::vector<TDescPuertoSerie> TListaPuertosCOMM::Ports() const {
    const std::lock_guard lock(mutex_);
    return ports_;
}

int TListaPuertosCOMM::Puerto_Inicial(int number) const {
    const auto ports = Ports();
    if (number >= 0 && std::ranges::count(ports, number, &TDescPuertoSerie::numero)) return number;
    return ports.empty() ? -1 : ports.front().numero;
}

int TListaPuertosCOMM::Puerto_Siguiente(int number) const {
    const auto ports = Ports();
    // The last port and an unlisted number both fall through to the first port.
    for (size_t i = 1; i < ports.size(); i++)
        if (ports[i - 1].numero == number) return ports[i].numero;
    return ports.empty() ? -1 : ports.front().numero;
}

void TListaPuertosCOMM::GetStrPort(int number, DString& path) const {
    const auto ports = Ports();
    const auto port = std::ranges::find(ports, number, &TDescPuertoSerie::numero);
    path << (port != ports.end() ? port->GetStrComDesc() : DString(Config->Com.DescripcionPuerto.d_str()));
}

DString TListaPuertosCOMM::NameOf(int number) const {
    DString name;
    GetStrPort(number, name);
    return name.strlen() ? name : DString("COM") << number + 1;
}
