#include "StorageElements/TListStorageElements.h"

#include <thread>

#include "StorageElements/TStorageElementDruvel_VarnoGPS_PC.h"
#include "StorageElements/TStorageElementDruvel_byIP.h"
#include "StorageElements/TStorageElement_GPS_Serial.h"
#include "StorageElements/VolumeScan.h"
#include "StorageElements/update/DeviceUpdate.h"
#include "base/TRegistra.h"
#include "base/TRegistroUsuario.h"
#include "base/threads/TProcesosLentos.h"
#include "commands/Commands.h"
#include "document/TDatos_VarnoGPS.h"
#include "elements/EachOf.h"
#include "elements/fields/TValCampo.h"
#include "elements/lifetime/ElementLinks.h"
#include "files/Warning_VarnoGPS.h"
#include "files/folders/TFitxUtils.h"
#include "files/folders/TIteradorFitx.h"
#include "files/translations/TIdiomaDef.h"
#include "navigation/services/TThreadPitidos.h"
#include "settings/TConfig.h"

namespace {
constexpr char kConnected[] = "InsertDev.wav", kDisconnected[] = "RemoveDev.wav";
constexpr int kAgainMs = 300, kListIcon = 33;
using Unit = TStorageElementDruvel_Pocket;
}  // namespace

struct TListStorageElements::Link {
    std::mutex lock;
    StorageHost* host = nullptr;
};

TListStorageElements::TListStorageElements(TElementoGPS* parent, TDatos_VarnoGPS* document)
    : TElementoGPS(OBJ_Devices, parent),
      document(document),
      installations(!document),
      link_(std::make_shared<Link>()) {
    bits.expandido = true;
    if (document) devices_.push_back(std::make_unique<TStorageElementDruvel_VarnoGPS_PC>(*this, *document));
}

TListStorageElements::~TListStorageElements() {
    SetHost(nullptr);
    std::exchange(devices_, {});  // as in Remove
}

void TListStorageElements::SetHost(StorageHost* window) {
    const std::lock_guard guard(link_->lock);
    link_->host = host = window;
}

// ---- Scanning

void TListStorageElements::PostReScan() {
    if (!host) return;
    // A volume may never answer, so nobody waits for this thread.
    std::thread([this, link = link_, number = ++scans_] {
        const auto scan = std::make_shared<const VolumeScan>(VolumeScan::Run());
        const std::lock_guard guard(link->lock);
        if (link->host) link->host->Post([=, this] { TakeWhenIdle(scan, number); }, 0);
    }).detach();
}

void TListStorageElements::TakeWhenIdle(std::shared_ptr<const VolumeScan> scan, int number) {
    if (number != scans_ || !host) return;  // a later one is under way
    if (busy_ || Procesos_Lentos_On()) return host->Post([=, this] { TakeWhenIdle(scan, number); }, kAgainMs);
    Apply(*scan);
    if (const auto tell = std::exchange(onScanned, nullptr)) tell();
}

void TListStorageElements::Scan_Th() { Take(VolumeScan::Run()); }

void TListStorageElements::Take(const VolumeScan& scan) {
    scans_++;
    if (installations && !volumes_) Manage_VarnoGPS_PC();
    Apply(scan);
}

void TListStorageElements::Take(std::unique_ptr<TStorageElementDruvel_byIP> phone) {
    devices_.push_back(std::move(phone));
    Changed();
}

void TListStorageElements::Apply(const VolumeScan& scan) {
    const Busy busy(*this);
    const bool first = !volumes_;
    std::set<std::string> plugged;
    std::ranges::set_difference(scan.volumes, volumes_.value_or(plugged),
                                std::inserter(plugged, plugged.end()));
    const bool unplugged = !first && !std::ranges::includes(scan.volumes, *volumes_);
    volumes_ = scan.volumes;

    const size_t before = devices_.size();
    std::vector<TElementoGPS*> present;
    for (const DeviceLayout& layout : scan.devices)
        PutIn(layout, plugged.contains(VolumeOf(layout.settings)), present);
    for (const std::string& volume : scan.garminDisks) {
        const auto known = std::ranges::find_if(devices_, [&](const auto& device) {
            const auto* receiver = dynamic_cast<TStorageElement_GPS_Serial*>(device.get());
            return receiver && receiver->volume == volume;
        });
        if (known != devices_.end())
            present.push_back(known->get());
        else if (auto disk = std::make_unique<TStorageElement_GPS_Serial>(*this, volume); disk->Connect())
            present.push_back(devices_.emplace_back(std::move(disk)).get());
    }
    const size_t withNewOnes = devices_.size();
    for (size_t i = devices_.size(); i--;) {
        const auto* unit = dynamic_cast<Unit*>(devices_[i].get());
        const bool installation = unit && VolumeOf(unit->Layout().settings).empty();
        const auto* receiver = dynamic_cast<TStorageElement_GPS_Serial*>(devices_[i].get());
        const bool unplugged =
            devices_[i]->EsHardDrive() && !installation && !std::ranges::count(present, devices_[i].get());
        if (unplugged || (receiver && DiskOf(*receiver))) Remove(*devices_[i]);
    }
    if (!first && withNewOnes > before)
        Beep(kConnected);
    else if (unplugged)
        Beep(kDisconnected);
    Changed();
    if (!installations) CheckDevices(plugged, first);
}

void TListStorageElements::PutIn(const DeviceLayout& found, bool plugged,
                                 std::vector<TElementoGPS*>& present) {
    DeviceLayout layout = found;
    if (layout.cardOnly && plugged && !installations) {
        TFitxUtils::Copy_File(UpdateDescriptionFor(layout.identity).c_str(),
                              Below(VolumeRoot(layout.identity.unit), "update.xml").c_str());
        layout.Manage_Update_Xml();
    }
    for (const auto& device : devices_)
        if (auto* unit = dynamic_cast<Unit*>(device.get());
            unit && unit->Layout().settings == layout.settings && unit->Identity().id == layout.identity.id) {
            unit->SetLayout(layout);
            return present.push_back(unit);
        }
    present.push_back(devices_.emplace_back(std::make_unique<Unit>(*this, layout)).get());
}

// Repairs and synchronises what has just been plugged in.
void TListStorageElements::CheckDevices(const std::set<std::string>& plugged, bool first) {
    for (size_t i = 0; i < devices_.size(); i++) {
        auto* const unit = dynamic_cast<Unit*>(devices_[i].get());
        if (!unit) continue;
        const DeviceLayout layout = unit->Layout();
        if (!plugged.contains(VolumeOf(layout.settings)) && !plugged.contains(VolumeOf(layout.sd_dir)))
            continue;
        if (layout.damaged) {
            // "The software of the %s is damaged. Repair..."
            if (UserAgrees(Filled(PtrIdiomaDef->Menu[1151], {layout.identity.product}))) {
                DeviceUpdate(*unit).RepairUnattended();
                PostReScan();
            }
        } else if (unit->Check_Synchronize()) {
            unit->Synchronize_TrackLog(first ? nullptr : &plugged);
            devices_[0]->ClearScan();
            Changed();
        }
    }
}

void TListStorageElements::Manage_VarnoGPS_PC() {
    const DevicePath all = Above(Below(TStringNomFitx(TStringNomFitx::Ret_Path_AppData()).c_str(), ""));
    for (TIteradorFitx entry(TStringNomFitx((all + "/").c_str())); entry.Siguiente();) {
        const DevicePath folder = entry.c_str(), settings = Below(folder, "gps.ini");
        if (!entry.IsFolder || !::IsFile(settings)) continue;
        DeviceLayout layout;
        layout.Read(settings);
        const std::string& product = layout.identity.product;
        layout.name = (product.empty() ? "" : product + " : ") + LastName(folder);
        if (layout.identity.IsTablet()) {
            devices_.push_back(std::make_unique<Unit>(*this, layout));
        } else if (product.empty() || product == DeviceIdentity::kDesktopProduct) {
            devices_.insert(devices_.begin(),
                            std::make_unique<TStorageElementDruvel_VarnoGPS_PC>(*this, folder));
            devices_[0]->nombre = layout.name.c_str();
        }
    }
}

void TListStorageElements::Remove(TElementoGPS& device) {
    const auto place = std::ranges::find(devices_, &device, [](const auto& each) { return each.get(); });
    if (place == devices_.end()) return;
    if (host) host->Forget(device);
    const bool isPhone = dynamic_cast<TStorageElementDruvel_byIP*>(&device);
    // Files that were opened from it close as it dies, and the view then looks through the list.
    std::unique_ptr<TStorageElementBase> gone = std::move(*place);
    devices_.erase(place);
    Changed();
    gone = nullptr;
    if (isPhone && document) document->PartFromPhone();
}

TStorageElement_GPS_Serial* TListStorageElements::DiskOf(const TStorageElement_GPS_Serial& receiver) const {
    for (const auto& device : devices_)
        if (auto* disk = dynamic_cast<TStorageElement_GPS_Serial*>(device.get());
            disk && receiver.AnsweredAs(*disk))
            return disk;
    return nullptr;
}

void TListStorageElements::Beep(const char* sound) const {
    if (!installations) ThreadPitidos->Ejecuta_WAV(sound);
}

void TListStorageElements::Changed() {
    if (host) host->Changed(*this);
}

void TListStorageElements::ClearScan() {
    for (const auto& device : devices_)
        if (!dynamic_cast<TStorageElement_GPS_Serial*>(device.get())) device->ClearScan();
}

// ---- Connections

TStorageElement_GPS_Serial* TListStorageElements::Click_Command_Comm_Connect_Serial_GPS(bool asksVersion) {
    for (const auto& device : devices_)
        if (auto* known = dynamic_cast<TStorageElement_GPS_Serial*>(device.get());
            known && known->volume.empty()) {
            const bool connected = known->Connect(asksVersion);
            TStorageElement_GPS_Serial* const disk = connected ? DiskOf(*known) : nullptr;
            if (disk || !connected) Remove(*std::exchange(known, disk));
            return Changed(), known;
        }
    auto receiver = std::make_unique<TStorageElement_GPS_Serial>(*this, "");
    if (!receiver->Connect(asksVersion)) return nullptr;
    if (auto* const disk = DiskOf(*receiver)) return disk;
    TStorageElement_GPS_Serial* const connected = receiver.get();
    devices_.push_back(std::move(receiver));
    Beep(kConnected);
    return Changed(), connected;
}

TStorageElementDruvel_byIP* TListStorageElements::Click_Command_Comm_Connect_Druvel_byIP(DString& error) {
    if (auto* former = First<TStorageElementDruvel_byIP>()) Remove(*former), Changed();
    auto app = std::make_unique<TStorageElementDruvel_byIP>(*this);
    const DString address = Config->Com.Conn_iPhone_IP.d_str(),
                  password = Config->Com.Conn_iPhone_Password.d_str();
    const auto connect = [&](DString& failure, TMonitorProc* monitor) {
        return app->InitDlg(address, password, failure, monitor);
    };
    // "Connecting"
    if (!RunDeviceJob(PtrIdiomaDef->Comunicaciones[98], error, connect)) return nullptr;
    TStorageElementDruvel_byIP* const connected = app.get();
    bits.expandido = true;
    return Take(std::move(app)), connected;
}

void TListStorageElements::Click_Command_Popup_Archivo_DisconectDevice(TElementoGPS& device) {
    if (busy_ || device.padre != this || dynamic_cast<TStorageElementDruvel_VarnoGPS_PC*>(&device)) return;
    Remove(device);
    Beep(kDisconnected);
    Changed();
}

void TListStorageElements::DoCallBackFromPlugIn_Bonjour(int kind, const DString& text) {
    enum { Announced = 1, Failed, Gone };
    auto* const app = First<TStorageElementDruvel_byIP>();
    if (kind == Failed) {
        Warning_VarnoGPS(0, DString("Error Bonjour: ") << text << "\r\n", 2);
    } else if (host && (busy_ || Procesos_Lentos_On())) {
        host->Post([=, this] { DoCallBackFromPlugIn_Bonjour(kind, text); }, kAgainMs);
    } else if (kind == Gone && app) {
        Click_Command_Popup_Archivo_DisconectDevice(*app);
    } else if (DString error;
               kind == Announced && discovers && !app && text == Config->Com.Conn_iPhone_IP.d_str()) {
        if (Click_Command_Comm_Connect_Druvel_byIP(error)) Beep(kConnected);
    }
}

// ---- In menus and in the tree

void TListStorageElements::Get_Lista_Dispositivos(VectorP<TValCampo>& names) {
    names.Vacia();
    for (int i = 0; i < Numero(); i++)
        if (DString name; dynamic_cast<Unit*>(ElemN(i))) {
            ElemN(i)->Nom__Elemento(name);
            names.Anyade(new TValCampo(i, name, nullptr));
        }
}

void TListStorageElements::GetCommandsSendToDevice(TVectorComandas& menu, TElementoGPS* sent) {
    for (const auto& device : devices_) {
        const auto isThere = [&](const TElementoGPS* e) { return device->Busca_Elemento_GPS(*e); };
        if (sent && std::ranges::any_of(EachOf(*sent), isThere)) continue;
        // The computer takes only what lies in the folders of other devices.
        if (device == devices_[0] && !(sent && device->Aceptas_Drag(*sent, true))) continue;
        DString name;
        device->Nom__Elemento(name);
        int icon = -1;
        TStringNomFitx ignored;
        device->GetIcon(icon, ignored);
        menu.Anyade_Comanda(CMD_SendToDevice, false, name,
                            std::to_string(NumberOfElement(device.get())).c_str(), DString(".elems") << icon);
    }
}

TStorageElementBase* TListStorageElements::Named(const char* parameter) const {
    const TElementoGPS* const wanted = NumberedElement(std::strtoull(parameter, nullptr, 10));
    for (const auto& device : devices_)
        if (device.get() == wanted) return device.get();
    return nullptr;
}

void TListStorageElements::Nom__Elemento(DString& text) { text = PtrIdiomaDef->Menu[256]; }  // "Devices"

TDibIG* TListStorageElements::GetIcon(int& index, TStringNomFitx& file) {
    index = kListIcon;
    file = "";
    return nullptr;
}

int TListStorageElements::SetMenuPopup(TVectorComandas& menu, EFlagsContextMenuElemGPS, int) {
    for (const auto command : {CMD_Properties, CMD_LookForDevicesAgain, CMD_ConnectDeviceByItsAddress})
        menu.Anyade_Comanda(command);
    if (Registro.EsModoProto()) menu.Anyade_Comanda(CMD_ConnectDeviceByCable);
    menu.Anyade_Comanda(CMD_ConnectSerialGps, false, PtrIdiomaDef->Menu[612]);  // "Connect the GPS receiver"
    return true;
}

int TListStorageElements::ObtenHijos_Adv(VectorP<TElementoGPS>& children, TObtenHijosParams*) {
    for (const auto& device : devices_) children.Anyade(*device);
    return Numero();
}

bool TListStorageElements::Busca_Elemento_GPS(const TElementoGPS& e) const {
    return &e == this ||
           std::ranges::any_of(devices_, [&](const auto& device) { return device->Busca_Elemento_GPS(e); });
}

void TListStorageElements::Cambia_Datums_Todo(int from, int to) {
    for (const auto& device : devices_) device->Cambia_Datums_Todo(from, to);
}
