#include "StorageElements/TStorageElement_GPS_Serial.h"

#include "StorageElements/TListStorageElements.h"
#include "base/Meanwhile.h"
#include "base/MessageBoxCodes.h"
#include "base/SerialDevices.h"
#include "commands/Commands.h"
#include "devices/TListaProtocolos.h"
#include "devices/TProtocolos.h"
#include "devices/garmin/GarminDisk.h"
#include "document/TDatos_VarnoGPS.h"
#include "document/collections/TCjtoVuelos.h"
#include "document/folders/TManagerFilesMain.h"
#include "elements/EachOf.h"
#include "elements/filetypes/FileTypes.h"
#include "files/translations/TIdiomaDef.h"
#include "formats/FileReading.h"
#include "settings/TConfig.h"
#include "tracks/TVolGPS.h"
#include "waypoints/TBalizas.h"
#include "waypoints/routes/TRuta.h"

namespace {

// The whole tracks of a download, as the user's settings cut and name them.
std::vector<std::unique_ptr<TVolGPS>> Integrated(VectorP<TVolGPS>& downloaded) {
    TCjtoVuelos set(nullptr);
    DString ignored;
    set.Integra_Tracks_Descargados(true, downloaded, ignored, nullptr);
    std::vector<std::unique_ptr<TVolGPS>> tracks;
    while (auto* track = static_cast<TVolGPS*>(set.Numero() ? set.ElemN(0) : nullptr)) {
        if (!set.Saca_Hijo(*track)) break;
        tracks.emplace_back(track)->padre = nullptr;  // the set goes
    }
    return tracks;
}

bool DownloadTracks(VectorP<TVolGPS>& tracks, int& choice, TMonitorProc* monitor) {
    tracks[tracks.Anyade(std::make_unique<TVolGPS>().release())].SetValoresDefecto();
    return Protocolo.Bajar_Track(tracks, true, choice, monitor);
}

int FolderOf(TTipoObjetoGPS kind) {
    return kind == OBJ_Track                                                             ? 0
           : kind == OBJ_Waypoint || kind == OBJ_WaypointFile || kind == OBJ_FixSpeedcam ? 1
           : kind == OBJ_Route                                                           ? 2
                                                                                         : -1;
}

}  // namespace

// While it lives, jobs go to this receiver, and the receiver stays in the list.
class TStorageElement_GPS_Serial::Job {
public:
    explicit Job(TStorageElement_GPS_Serial& receiver) : busy_(receiver.list_) {
        if (!receiver.volume.empty()) disk_.emplace(UNIT_Garmin, (VolumeRoot(receiver.volume) + "/").c_str());
    }

private:
    const TListStorageElements::Busy busy_;
    std::optional<TListaProtocolos::DirectUnit> disk_;
};

class TStorageElement_GPS_Serial::TManagerFilesMainSEser : public TManagerFilesMain {
public:
    TManagerFilesMainSEser(TStorageElement_GPS_Serial& receiver, TTipoObjetoGPS kind)
        : TManagerFilesMain(&receiver, kind), receiver_(receiver) {
        sin_menus = true;
    }

    void Collapse() {
        bits.expandido = listed_ = false;
        ClearScan();
    }
    bool CanDoObtenHijos_Adv_Delayed() override { return false; }  // jobs start on the main thread
    bool TieneHijos() const override { return true; }

    int ObtenHijos_Adv(VectorP<TElementoGPS>& children, TObtenHijosParams* p) override {
        if (reading_ || (!listed_ && !bits.expandido)) return 0;  // only who opens it has the receiver read
        if (!listed_ || TManagerFilesMain::CanDoObtenHijos_Adv_Delayed()) {
            {
                const Meanwhile noOther(reading_, true);
                listed_ = Read();
            }
            if (!listed_) return Collapse(), 0;
        }
        return TManagerFilesMain::ObtenHijos_Adv(children, p);
    }

    TElementoGPS* DownloadElem(TElementoGPS* listed, bool& failed) override {
        auto* const header = onlyHeaders_ ? dynamic_cast<TVolGPS*>(listed) : nullptr;
        if (!header) return nullptr;
        const Job job(receiver_);
        VectorP<TVolGPS> downloaded;
        int number = header->device_index;
        auto tracks = DownloadTracks(downloaded, number, nullptr) ? Integrated(downloaded)
                                                                  : decltype(Integrated(downloaded))();
        failed = tracks.empty();
        return failed ? nullptr : tracks[0].release();
    }

private:
    template <class File>
    bool TakeAll(bool downloaded, VectorP<File>& files) {
        ClearScan();
        ScanFolder("", 0, nullptr);
        while (downloaded && files.Numero()) {
            File& file = *files.Eliminado_Objeto(0);
            if (!file.nombre.strlen()) file.Set_Default_New_Name();
            AnyadeItemElem(file);
        }
        return downloaded;
    }

    bool Read() {
        const Job job(receiver_);
        if (VectorP<TBalizas> files; tipo_raiz == OBJ_WaypointFile)
            return TakeAll(Protocolo.Bajar_Balizas(files), files);
        if (VectorP<TRuta> routes; tipo_raiz == OBJ_Route)
            return TakeAll(Protocolo.Bajar_Ruta(routes), routes);
        VectorP<TVolGPS> tracks;
        int choice = TRACK_ListOnly;
        if (!DownloadTracks(tracks, choice, nullptr)) return false;
        if (!(onlyHeaders_ = choice == TRACK_ListOnly)) {
            auto whole = Integrated(tracks);
            tracks.Vacia();
            for (auto& track : whole) tracks.Anyade(track.release());
        }
        return TakeAll(true, tracks);
    }

    TStorageElement_GPS_Serial& receiver_;
    bool listed_ = false, reading_ = false, onlyHeaders_ = false;
};

TStorageElement_GPS_Serial::TStorageElement_GPS_Serial(TListStorageElements& list, std::string mounted)
    : TStorageElementBase(list), volume(std::move(mounted)) {
    for (size_t i = 0; i < folders_.size(); i++)
        folders_[i] = std::make_unique<TManagerFilesMainSEser>(*this, kKinds[i]);
}

bool TStorageElement_GPS_Serial::Connect(bool asksVersion) {
    TDatosVersionGPS answer;
    if (volume.empty()) {
        if (const Job job(*this); !Protocolo.Pregunta_Version(answer, !asksVersion)) return false;
    } else {
        garmin::GarminDisk disk;
        if (!disk.Lee_GarminDevices_xml((VolumeRoot(volume) + "/").c_str())) return false;
        disk.Identify(answer);
    }
    version_ = answer;
    identity_.id = answer.serial.c_str(), identity_.version = answer.version.c_str();
    TProtocolo& protocol =
        volume.empty() ? *LProtocolos->Actual() : *LProtocolos->Busca_Protocolo(UNIT_Garmin);
    downloads_ = {protocol.Admits(ORDER_DownloadTracks), protocol.Admits(ORDER_DownloadWaypoints),
                  protocol.Admits(ORDER_DownloadRoutes)};
    sends_ = {protocol.Admits(ORDER_SendTracks), protocol.Admits(ORDER_SendWaypoints),
              protocol.Admits(ORDER_SendRoute)};
    switchesOff_ = volume.empty() && protocol.Admits(ORDER_SwitchOff);
    for (size_t i = 0; i < folders_.size(); i++) {
        static_cast<TManagerFilesMainSEser&>(*folders_[i]).Collapse();
        folders_[i]->acepta_soltar = sends_[i];
    }
    return true;
}

bool TStorageElement_GPS_Serial::AnsweredAs(const TStorageElement_GPS_Serial& disk) const {
    return volume.empty() && !disk.volume.empty() && version_.port == PORT_USB && identity_ == disk.identity_;
}

int TStorageElement_GPS_Serial::ObtenHijos_Adv(VectorP<TElementoGPS>& children, TObtenHijosParams*) {
    for (size_t i = 0; i < folders_.size(); i++) {
        NameFolder(*folders_[i], int(i));
        if (downloads_[i]) children.Anyade(*folders_[i]);
    }
    return children.Numero();
}

bool TStorageElement_GPS_Serial::Aceptas_Drag(TElementoGPS& e, bool copy) {
    return copy && std::ranges::all_of(OneByOne(e), [this](const TElementoGPS* one) {
               const int folder = FolderOf(KindForCopy(*one));
               return folder >= 0 && sends_[size_t(folder)];
           });
}

bool TStorageElement_GPS_Serial::Send(TElementoGPS& e) {
    const Job job(*this);
    if (const auto* route = dynamic_cast<TRuta*>(&e)) return list_.document->Envia_Ruta_GPS(*route);
    if (const auto* file = dynamic_cast<TBalizas*>(&e)) return Protocolo.Enviar_Balizas(*file);
    VectorP<TVolGPS> tracks(1, 1, false);
    tracks.Anyade(dynamic_cast<TVolGPS&>(e));
    return Protocolo.Envia_Vuelos(tracks);
}

bool TStorageElement_GPS_Serial::SendFile(TElementoGPS& file, DString& error) {
    const int folder = FolderOf(KindForCopy(file));
    if (folder < 0) {
        // "A GPS receiver takes no such files (%s)."
        error = Filled(PtrIdiomaDef->Comunicaciones[86], {DString(file.nombre.extension()).c_str()});
        return false;
    }
    const bool isOpen = file.Tipo() != OBJ_DataFolder;
    VectorP<TElementoGPS> read;
    if (!isOpen &&
        !ReadFile(TipoExtension(file.nombre, kKinds[folder]), file.nombre, nullptr, read, error, nullptr))
        return false;
    bool sent = !isOpen || Send(file);
    for (TElementoGPS& part : read) {
        if (read.Numero() == 1 || !part.nombre.strlen()) part.nombre = file.nombre;
        if (FolderOf(part.Tipo()) >= 0 && part.Numero()) sent = sent && Send(part);
    }
    for (const auto& changed : folders_) static_cast<TManagerFilesMainSEser&>(*changed).Collapse();
    list_.Changed();
    return sent;
}

bool TStorageElement_GPS_Serial::Inserta_Hijo(TElementoGPS& child, TParamsInsertaHijo& p, DString& error) {
    if (!p.copia) return false;
    TProtocolos::Sending sending;
    TBalizas waypoints;  // those that come alone go together
    for (TElementoGPS* sent : OneByOne(child)) {
        if (const auto* waypoint = dynamic_cast<TBaliza*>(sent))
            waypoints.Anyade() = *waypoint;
        else if (!SendFile(*sent, error))
            return false;
    }
    waypoints.nombre = "";  // they are no file
    if (waypoints.Numero() && !SendFile(waypoints, error)) return false;
    if (sending.End()) TellUser(PtrIdiomaDef->Menu[1111], MB_Information);  // "It has been copied."
    return true;
}

int TStorageElement_GPS_Serial::SetMenuPopup(TVectorComandas& menu, EFlagsContextMenuElemGPS, int) {
    menu.Anyade_Comanda(CMD_Properties);
    if (switchesOff_) menu.Anyade_Comanda(CMD_SwitchGpsOff);
    return true;
}

int TStorageElement_GPS_Serial::Icon() const {
    constexpr int kReceiver = 37;
    return kReceiver;
}

std::vector<TStorageElementBase::Property> TStorageElement_GPS_Serial::Properties() const {
    auto& menu = PtrIdiomaDef->Menu;
    std::vector<Property> rows = {
        {"DeviceId", menu[174], version_.serial},  // "Identifier"
        {"SoftVer", menu[663],
         version_.software.strlen() ? version_.software : version_.version},  // "Software version"
        {"Owner", PtrIdiomaDef->Mapas[241], version_.pilot}};                 // "Owner"
    if (!volume.empty()) return rows;
    // "Detect automatically"
    const DString port = version_.port >= 0          ? DString(SerialDeviceName(version_.port).c_str())
                         : version_.port == PORT_USB ? DString("USB")
                         : version_.port < PORT_USB  ? DString("Internet")
                                                     : DString(PtrIdiomaDef->DudazUZI[100]);
    rows.push_back({"Protocol", menu[661], version_.protocol});  // "Protocol"
    rows.push_back({"SerialPort", menu[660], port});             // "Port"
    return rows;
}
