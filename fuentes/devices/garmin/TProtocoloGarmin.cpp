/*
 * Connects to a unit, learns what it is and which records it uses, and then asks for its position
 * and time, sets its clock or turns it off. On USB the answers come from the description that
 * GarminDisk has read; on a serial line they come in packets. Pregunta_Version has to run first
 * there, because it fills the port's TProtCaps, which choose how later records are decoded. A
 * second state of the port notes a running stream of positions, so that Desconecta knows whether
 * to stop it.
 */
#include "devices/garmin/TProtocoloGarmin.h"

#include "devices/UnitFiles.h"
#include "devices/garmin/GarminDisk.h"
#include "devices/garmin/GarminLink.h"
#include "devices/garmin/RecordFields.h"
#include "devices/garmin/TObjetoGarmin.h"
#include "files/translations/TIdiomaDef.h"
#include "formats/RecordText.h"
#include "formats/sentences/NmeaUnits.h"
#include "formats/sentences/TDatosGPSActual.h"

using namespace garmin;

namespace {

// Kept in the port's state, so that it outlasts the call that starts the stream.
struct PositionStream {
    bool pvt_activo = false;
};

// Newer units go on after their product's name: with more names, then with what they can do.
void ReadCapabilities(TPuertoCom& port, TProtCaps& capabilities) {
    // The loop ends with the list, with the first packet that isn't received or after eight
    // packets. A unit that sends no list keeps the defaults, which is no error.
    constexpr int kMostPackets = 8;
    TPaqueteDatosGarmin packet;
    TErrorPr silence;
    for (int i = 0; i < kMostPackets && packet.pid != PID_Capabilities && Recibe(port, packet, silence); i++)
        Acknowledge(port, packet.pid);
    if (packet.pid == PID_Capabilities) capabilities.Set_Capacidades_Por_Rx(packet.datos);
}

// Units describe themselves as "Hiker Software Version 3.20".
DString NameAlone(std::string_view description, std::string_view software) {
    // The order matters: with software "3.20" the first pass leaves "Hiker Software Version" and
    // the second "Hiker". The other way round, the words would not be at the end yet and would
    // stay.
    for (const std::string_view end : {software, std::string_view("Software Version")})
        if (description.ends_with(end))
            description = Trimmed(description.substr(0, description.size() - end.size()));
    return DString(description.data(), int(description.size()));
}

void Pregunta_Pos_Actual(TPuntoCoord& position, TPuertoCom& port) {
    constexpr double kSmallestLatitude = 0.00001;
    SendCommand(port, COMMAND_Position, false);
    const TPaqueteDatosGarmin reply = RecibeTh(port);
    if (reply.pid != PID_Position)
        throw WrongAnswerError("Error en el Pid, != L001::Pid_Position_Data", reply.StrInfo());
    const double latitude = Get<double>(reply.datos, 0) / nmea::kRadiansPerDegree;
    const double longitude = Get<double>(reply.datos, sizeof(double)) / nmea::kRadiansPerDegree;
    // The negated test also refuses NaN, which fails each comparison. A latitude within 0.00001
    // degrees of the equator counts as no position.
    if (reply.datos.size() < 2 * sizeof(double) ||
        !(std::abs(latitude) >= kSmallestLatitude && std::abs(latitude) <= 90 && std::abs(longitude) <= 180))
        throw WrongAnswerError("Latitud 0!", reply.StrInfo());
    // The packet has the latitude first, but SetDegrees takes the longitude first.
    position.SetDegrees(longitude, latitude);
    position.Convierte_Datum(nmea::kWgs84, nmea::kInternalDatum);
}

void Pregunta_Hora_Actual(TTempsUTC& time, TPuertoCom& port) {
    SendCommand(port, COMMAND_Time, false);
    const TPaqueteDatosGarmin reply = RecibeTh(port);
    if (reply.pid != PID_DateTime)
        throw_TErrorPr(true, "Error en el Pid, != Pid_Date_Time_Data", reply.StrInfo());
    TObjetoGarmin{port.State<TProtCaps>().tipo_date_time, reply.datos} >> time;
}

void Init_PVT(TPuertoCom& port) {
    // Set before the command goes out, so that Desconecta sends the stop even if this call throws.
    port.State<PositionStream>().pvt_activo = true;
    SendCommand(port, COMMAND_StartPvt);
}

// A unit that falls silent is asked once more; then the fix is no longer valid.
void Pregunta_Datos_Actual_PVT(TDatosGPSActual& fix, TPuertoCom& port, TEventoGPSMonitor& monitor) {
    constexpr int kTimeOut = 1500, kMostFailures = 5;
    const int record = port.State<TProtCaps>().tipo_pvt;
    fix.Protocolo = "PVT";
    if (!port.State<PositionStream>().pvt_activo) Init_PVT(port);
    TPaqueteDatosGarmin packet;
    bool received = false;
    // A position ends the loop at once, while a satellite list is stored and uses up one of the
    // five passes. On the first pass a stray packet starts the stream again, just as silence does.
    for (int failures = 0; failures < kMostFailures; failures++) {
        TErrorPr error;
        received = Recibe(port, packet, error, kTimeOut);
        monitor.ThrowIfCancelled();
        // A unit that announces the protocol but no record for it is read as D800.
        if (received && packet.pid == PID_Pvt)
            return TObjetoGarmin{record == kNone ? D800 : record, packet.datos} >> fix;
        if (received && packet.pid == PID_Satellites)
            TObjetoGarmin{kSatelliteList, packet.datos} >> fix;
        else if (failures == 0)
            Init_PVT(port);
    }
    // The last pass decides: a foreign packet is an error, but silence or a satellite list only
    // leaves the fix invalid, and Pregunta_Datos_Actual still answers true.
    if (received && packet.pid != PID_Satellites)
        throw WrongAnswerError("Error, no se recibe paquete PVT (1)");
    fix.Valido = false;
}

}  // namespace

TProtocoloGarmin::TProtocoloGarmin()
    : TProtocolo(kName, "GAR", kVersion | kLive | kAllTransfers | kDiagnosis | kServer | kUsb | kSetClock) {
    SetSpeeds({kBaud}, kBaud);
}

// ---- Connecting

UnitCode TProtocoloGarmin::SmellDriveGPS(const char* volume, TStringNomFitx& file) {
    return GarminDisk::FindDescription(RootOfVolume(volume), file) ? UNIT_Garmin : UNIT_None;
}

bool TProtocoloGarmin::ConectaP(TEventoGPSMonitor& monitor, TPuertoCom& port, TDatosVersionGPS& version,
                                DeviceOrder order, bool wait, TErrorPr& error) {
    // A USB unit is found by its files, so order and wait play no part there.
    if (port.NumPuerto == PORT_USB) return ConectaP_Files(monitor, port, version, error);
    return TProtocolo::ConectaP(monitor, port, version, order, wait, error);
}

bool TProtocoloGarmin::ConectaP_Files(TEventoGPSMonitor& monitor, TPuertoCom& port, TDatosVersionGPS& version,
                                      TErrorPr& error) {
    for (const TStringNomFitx& root : UnitRoots(port)) {
        // Reading the description fills the port's GarminDisk, and that is what makes
        // Pregunta_Version below answer from the disk instead of sending packets. The first root
        // that can be read wins.
        if (!port.State<GarminDisk>().Lee_GarminDevices_xml(root)) continue;
        monitor.Mensaje_Usuario("GarminDevice.xml detected...");
        return Pregunta_Version(monitor, version, port, false, ORDER_None, error);
    }
    return error.Fail(
        {false, PtrIdiomaDef->Comunicaciones[22107], ""});  // "No Garmin unit is connected as a disk"
}

bool TProtocoloGarmin::Pregunta_Version(TEventoGPSMonitor&, TDatosVersionGPS& version, TPuertoCom& port, bool,
                                        DeviceOrder, TErrorPr&) {
    if (const auto& disk = port.State<GarminDisk>(); disk.IsRead()) {
        disk.Identify(version);
        return true;
    }
    constexpr size_t kSoftwareAt = 2, kDescriptionAt = 4;  // behind the product's number
    TransrecACK(port, {PID_ProductRequest, {}}, true);
    const TPaqueteDatosGarmin product = RecibeTh(port);
    if (product.pid != PID_ProductData || product.datos.size() < kDescriptionAt)
        throw WrongAnswerError("Pid != Pid_Product_Data", product.StrInfo());
    Acknowledge(port, product.pid);
    // Starts from the defaults, so that nothing announced by a unit connected earlier on this port
    // survives. The reference is to the port's own state, which ReadCapabilities then fills in
    // place.
    auto& capabilities = port.State<TProtCaps>() = {.producto = product.Number()};
    ReadCapabilities(port, capabilities);
    version.version = FromDevice(From(product.datos, kDescriptionAt));
    // With an empty description, product 77 gets the version "Garmin 77".
    if (!version.version.strlen()) version.version << kName << " " << capabilities.producto;
    version.software = SoftwareText(Get<uint16_t>(product.datos, kSoftwareAt));
    version.name = NameAlone(version.version.View(), version.software.View());
    return true;
}

void TProtocoloGarmin::Desconecta(TPuertoCom& port) {
    // The flag is cleared even if the port is closed, so a second call sends nothing. No answer to
    // the stop is read here.
    if (!std::exchange(port.State<PositionStream>().pvt_activo, false) || !port.IsOpen()) return;
    const std::string stop = TPaqueteDatosGarmin::OfNumber(PID_Command, COMMAND_StopPvt).Genera_Str();
    port.transmit(stop.data(), int(stop.size()), false);
}

// ---- Position, time and power

bool TProtocoloGarmin::Pregunta_Datos_Actual(TVecDatosGPSActual& fixes, TPuertoCom& port, bool,
                                             TErrorPr& error, TEventoGPSMonitor& monitor) {
    if (port.NumPuerto == PORT_USB) return error.Fail(UnsupportedError());
    const TPuertoCom::Watch watch(port, monitor);
    TDatosGPSActual& fix = fixes.Ultimo();
    if (port.State<TProtCaps>().prot_pvt >= A800) return Pregunta_Datos_Actual_PVT(fix, port, monitor), true;
    // The two older requests bring only a position and a time, so -1 marks the rest as unknown.
    fix.NumSatelites = -1;
    fix.Velocidad = fix.Rumbo = fix.Rumbo_Magnetico = -1;
    Pregunta_Pos_Actual(fix.Coord, port);
    Pregunta_Hora_Actual(fix.Hora, port);
    return fix.Valido = true;
}

void TProtocoloGarmin::Enviar_Fecha(TPuertoCom& port, const TTempsUTC& time) {
    constexpr int kAttempts = 5;
    if (port.NumPuerto == PORT_USB) throw UnsupportedError();
    // Built outside the retries, so that a record number that can't be written throws at once
    // instead of five times.
    const TPaqueteDatosGarmin packet{PID_DateTime,
                                     (TObjetoGarmin{port.State<TProtCaps>().tipo_date_time} << time).datos};
    for (int attempt = 1;; attempt++) {
        try {
            return TransrecACK(port, packet);
        } catch (const TErrorPr&) {
            if (attempt == kAttempts) throw;
        }
    }
}

// The unit may be off before it acknowledges.
void TProtocoloGarmin::Apaga_GPS(TPuertoCom& port) {
    Transmite(port, TPaqueteDatosGarmin::OfNumber(PID_Command, COMMAND_PowerOff));
}
