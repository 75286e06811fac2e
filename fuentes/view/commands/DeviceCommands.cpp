// The commands of the devices node, and copying to devices.
#include "view/commands/DeviceCommands.h"

#include "StorageElements/StatusReport.h"
#include "StorageElements/TListStorageElements.h"
#include "StorageElements/TStorageElementDruvel_VarnoGPS_PC.h"
#include "StorageElements/TStorageElementDruvel_byIP.h"
#include "StorageElements/update/DeviceUpdate.h"
#include "base/ErrorTexts.h"
#include "dialogs/TForm_Connect_iPhone.h"
#include "dialogs/TForm_MessageBoxEx.h"
#include "document/TDatos_VarnoGPS.h"
#include "document/collections/FileCollection.h"
#include "document/folders/TManagerFiles.h"
#include "elements/EachOf.h"
#include "elements/filetypes/TElemsIO.h"
#include "files/folders/TFitxUtils.h"
#include "files/folders/VolumeFiles.h"
#include "files/translations/TIdiomaDef.h"
#include "mapindex/host/TListaMapasPlugIn.h"
#include "mapindex/index/TIndiceMapas.h"
#include "maps/mapset/TCjtoCharts.h"
#include "settings/TConfig.h"
#include "view/Messages.h"
#include "view/StatusTexts.h"
#include "view/commands/CommandRow.h"
#include "view/commands/FileCommands.h"
#include "view/files/BackgroundListing.h"
#include "view/options/TCampoConfigRaro.h"

namespace {

using Unit = TStorageElementDruvel_Pocket;

constexpr char kDiscoveryPlugIn[] = "VarnoPlugIn_Bonjour.dll";

// The first button stands on the right.
int ChooseButton(const char* text, std::vector<const char*> buttons, int defaultButton = 1) {
    // Stays at this value if the window is closed without a button.
    int answer = TForm_MessageBoxEx::kClosed;
    // The window takes three texts. Missing ones become null pointers, so that the three accesses
    // below are in range.
    buttons.resize(3);
    TForm_MessageBoxEx(nullptr, text, PtrIdiomaDef->ProgramName(), &answer, defaultButton, buttons[0],
                       buttons[1], buttons[2]);
    return answer;
}

// Links the devices list to the view. It registers itself as the list's host and supplies the
// names of the devices to the options; the destructor undoes both, as each would otherwise refer
// to something that is gone.
class DevicesWindow final : public StorageHost {
public:
    explicit DevicesWindow(TVisor_VarnoGPS& view) : view_(view), list_(&Devices(view)) {
        Devices(view).SetHost(this);
        // Captures the view by reference, so the hook must not outlive it.
        OptionHooks.Devices = [&view](VectorP<TValCampo>& names) {
            Devices(view).Get_Lista_Dispositivos(names);
        };
    }
    ~DevicesWindow() {
        OptionHooks.Devices = nullptr;
        // The list may have been destroyed first, in which case the reference is null and there is
        // no host to remove.
        if (TElementoGPS* list = list_) static_cast<TListStorageElements*>(list)->SetHost(nullptr);
    }

    void Post(std::function<void()> call, int delayMs) override { view_.Post(std::move(call), delayMs); }
    int Choose(const char* text, const std::vector<const char*>& buttons) override {
        return ChooseButton(text, buttons);
    }
    void Forget(TElementoGPS& device) override {
        // The listing in the background is cancelled before the references to the device are, so
        // that it doesn't go on working with a device that is being forgotten.
        view_.Tool<BackgroundListing>().Cancel(device);
        view_.Cancela_Referencias_A(&device, true);
    }
    void Changed(TElementoGPS& list) override { view_.Datos_Modificados(&list); }

    bool canDiscover = false;  // the plug-in is there

private:
    TVisor_VarnoGPS& view_;
    // A reference and not a pointer, because the destructor has to find out whether the list still
    // exists.
    const RefElemento list_;
};

// ---- Copying

class DeviceCopy {
public:
    DeviceCopy(TVisor_VarnoGPS& view, TStorageElementBase& device) : view_(view), device_(device) {}

    // False without an error: the user has cancelled.
    bool Run(const std::vector<TElementoGPS*>& sent) {
        // The drive is chosen by the kind of the first element, so `sent` must not be empty;
        // CopyToDevice sees to that.
        if (!device_.SelectDriveDevice(KindForCopy(*sent[0]))) return false;
        // Everything is gathered before anything is copied, so one element that can't be sent ends
        // the job with the device untouched.
        for (TElementoGPS* e : sent)
            if (!AddFile_To_CopyObjectToDevice(*e)) return false;
        // The order matters: a yes to the companions adds files, and the questions about existing
        // files and room must cover those as well.
        if (!AskAboutCompanions(sent) || !AskAboutExisting() || !HasRoom()) return false;
        // After the last question, so that cancelling leaves no empty folders behind.
        for (const TStringNomFitxEnviar& file : job_.files) TFitxUtils::Crea_Carpeta(file.destino);
        ElemsIO.CopyFiles(job_, PtrIdiomaDef->Comunicaciones[88], error);  // "Copying files"
        // Even a copy that stopped halfway has changed the device's contents, so the lists are
        // refreshed from the first file on. Success, below, needs all of them.
        if (job_.hechos) {
            view_.Datos().ClearManagerFiles();
            view_.Datos_Modificados(nullptr);
        }
        return job_.hechos == job_.files.Numero();
    }

    DString error;

private:
    static void Add(VectorS<TStringNomFitxEnviar>& list, const TStringNomFitx& file, const DString& folder) {
        // A file is listed once, by its source path. If it comes up again with another folder, the
        // first folder stands.
        for (const TStringNomFitxEnviar& known : list)
            if (known.View() == file.View()) return;
        TStringNomFitxEnviar entry(file.c_str());
        entry.destino = folder;
        if (file.strlen()) list.Anyade(entry);
    }

    bool AddFile_To_CopyObjectToDevice(TElementoGPS& e) {
        const auto* const listed = dynamic_cast<const TManagerFiles*>(&e);
        // What is listed on the receiver is refused here, as are elements with unsaved changes and
        // names without a full path: there has to be a local file to copy.
        const bool isOnReceiver = listed && listed->elem_propio;  // under the name that it is to have
        // "Save it first: only files are copied."
        if (e.Modificado() || isOnReceiver || !e.nombre.Path_Absoluto())
            return Fail(error, PtrIdiomaDef->Menu[758]);
        TStringNomFitx folder;
        // "The device has no folder for such files."
        if (!device_.GetPathDestino(KindForCopy(e), folder)) return Fail(error, PtrIdiomaDef->Menu[22602]);
        // A tile goes into its folder, with its map.
        if (TElementoGPS* map = e.Tipo() == OBJ_Tile ? e.GetPadreTipo(OBJ_Map) : nullptr) {
            // The map goes into the plain folder, before `folder` is extended for the tile.
            // Several tiles of one map add it once, thanks to the check in Add.
            Add(job_.files, map->nombre, folder);
            // The tile keeps its position relative to the map. With the map in C:\maps and the
            // tile in C:\maps\t\5, the destination is extended by t\5. A tile elsewhere goes into
            // the plain folder.
            const DevicePath tiles = Above(e.nombre.c_str()), beside = Above(map->nombre.c_str());
            if (LiesIn(tiles, beside)) folder = Below(folder.c_str(), tiles.substr(beside.size())).c_str();
        }
        VectorS<TStringNomFitx> files, companions;
        e.Lista_Todos_Archivos(files, companions);
        for (const TStringNomFitx& file : files) Add(job_.files, file, FolderInCopy(file, e.nombre, folder));
        // Companions are only a proposal at this point; they join the files when the user agrees.
        for (const TStringNomFitx& file : companions)
            Add(job_.attachments, file, FolderInCopy(file, e.nombre, folder));
        return true;
    }

    bool AskAboutCompanions(const std::vector<TElementoGPS*>& sent) {
        if (!job_.attachments.Numero()) return true;
        DString question = PtrIdiomaDef->Menu[22603];  // "Copy these attached files too?"
        for (const TStringNomFitxEnviar& file : job_.attachments) question << "\r\n" << file;
        const int answer = ShowMessage(question, MB_YesNoCancel | MB_Question);
        if (answer == ANSWER_Yes) {
            // Attachments with unsaved changes would be copied in their old state, so they are
            // saved first. If that fails for one element, the whole copy ends.
            if (!std::ranges::all_of(sent, [&](auto* e) { return EnsureAttachedSaved(view_, *e); }))
                return false;
            for (const TStringNomFitxEnviar& file : job_.attachments) Add(job_.files, file, file.destino);
        }
        // No means to copy without the attachments; cancelling ends the copy.
        return answer == ANSWER_Yes || answer == ANSWER_No;
    }

    bool AskAboutExisting() {
        DString names;
        for (const TStringNomFitxEnviar& file : job_.files)
            if (TFitxUtils::Verifica_Existencia_Archivo(NameInFolder(file, file.destino)))
                names << "\r\n" << file.nom_fitx_ext();
        if (!names.strlen()) return true;
        // Careful is the second button, whatever it says. With one file the buttons are Replace
        // and Cancel; with several, Replace, Keep and Cancel.
        enum { Replace = 1, Careful };  // the latter: "Keep them", or "Cancel" where there is nothing else
        // "Replace"
        std::vector<const char*> buttons = {PtrIdiomaDef->Menu[323], PtrIdiomaDef->Windows.Cancel};
        const bool several = job_.files.Numero() > 1;
        // "Keep them"
        if (several) buttons.insert(buttons.begin() + 1, PtrIdiomaDef->Menu[22604]);
        // "These files are there already:"
        const DString text = DString(PtrIdiomaDef->Menu[324]) << "\r\n" << names;
        // The default is the button that overwrites nothing.
        const int answer = ChooseButton(text, buttons, Careful);
        job_.overwrite = answer == Replace;
        // The second button goes on with `overwrite` false if there are several files, but with a
        // single file it means cancel. Any other answer than these two ends the copy.
        return job_.overwrite || (answer == Careful && several);
    }

    bool HasRoom() {
        constexpr int kKilobyte = 1024;
        long long neededKb = 0;
        for (const TStringNomFitxEnviar& file : job_.files) {
            const long long bytes = TFitxUtils::Tamanyo_Archivo_b(file);
            // "%s has more than 4 GB, which the format of..."
            if (!FitsVolumeFormat(file.destino, bytes))
                return Fail(error, WithName(PtrIdiomaDef->Menu[22605], file.nom_fitx_ext()));
            // Counts the growth and not the size: a file of 10 MB in place of one of 8 MB needs
            // 2048 KB. A smaller replacement gives a negative number, which lowers the sum.
            neededKb += (bytes - TFitxUtils::Tamanyo_Archivo_b(NameInFolder(file, file.destino))) / kKilobyte;
        }
        // The first test also protects the cast: a negative sum would become a huge unsigned
        // number. If room seems short, the user may still go on.
        return neededKb <= 0 || TFitxUtils::Allow_Disk_Space(job_.files[0].destino, unsigned(neededKb)) ||
               AskYesNo(PtrIdiomaDef->Comunicaciones[87]);  // "There seems to be too little room on the..."
    }

    TVisor_VarnoGPS& view_;
    TStorageElementBase& device_;
    // The job that the steps of Run build up in turn: files and attachments first, then whether to
    // overwrite.
    TDatosCopyToDevice job_;
};

// ---- Commands

void Click_Command_Popup_SendTo_Device_N(CommandCall& call) {
    TStorageElementBase* const device = Devices(call.view).Named(call.param);
    if (!device || !call.element) return;
    TParamsInsertaHijo how{.copia = true};
    DString error;
    device->Inserta_Hijo(*call.element, how, error);
    call.view.ShowError(error);
}

void Click_Command_Comm_Connect_Druvel_byIP(CommandCall& call) {
    // With a parameter the command does nothing; the dialog is for a call without one.
    if (*call.param) return;
    TListStorageElements& devices = Devices(call.view);
    const bool canDiscover = call.view.Tool<DevicesWindow>().canDiscover;
    TForm_Connect_iPhone(devices, canDiscover).Ejecuta();
    // If the dialog leaves no device of this kind in the list, the search for them is switched off
    // in the settings too.
    if (!devices.First<TStorageElementDruvel_byIP>()) Config->Com.Conn_iPhone_Bonjour = false;
    // Set again after the dialog, as the setting may have changed by now. Discovery needs both the
    // plug-in and the setting, the same rule as in ConnectDevices.
    devices.discovers = canDiscover && Config->Com.Conn_iPhone_Bonjour;
}

// Without an element, the device that is plugged in.
void UpdateDevice(CommandCall& call) {
    // Goes through the command table rather than straight to the update, so the row of
    // CMD_UpdateDeviceSoftware checks the class, marks the list as busy and rescans afterwards.
    if (TElementoGPS* device = call.element ? call.element : Devices(call.view).First<Unit>())
        call.view.Ejecuta_Comanda_Obj(CMD_UpdateDeviceSoftware, device);
}

void SynchroniseNow(Unit& unit) {
    // A synchronisation that reports false ends without the message below.
    if (!unit.Synchronize_TrackLog()) return;
    const DevicePath copies = unit.CopiesOfTrackLog();
    // "The track logs of the device are on this..."
    ShowMessage(IsFolder(copies) ? WithName(PtrIdiomaDef->Menu[22610], copies.c_str())
                                 : DString(PtrIdiomaDef->Menu[22611]),  // "The device holds no track logs."
                MB_Information);
}

// Null asks for a report that isn't about a particular device. If no archive results, no folder is
// opened.
void ShowReport(const DeviceLayout* device) {
    if (const TStringNomFitx archive = Create_Status_Report(device); archive.strlen())
        TFitxUtils::Show_File_Explorer(archive);
}

// For a device of that class, which stays while the command runs. `rescan`: it may be another afterwards.
template <class Device = Unit>
CommandRow DeviceRow(TComandasVarnoGPS id, std::type_identity_t<void (*)(Device&)> run, bool rescan = false) {
    // `run` is a plain function pointer. Its type is kept out of template deduction, so a lambda
    // without captures converts to it and Device comes from the explicit argument or the default.
    const auto handler = [=](CommandCall& call) {
        auto* const device = dynamic_cast<Device*>(call.element);
        // Scripts can run the command on an element of another class, which is then ignored.
        if (!device) return;
        // Lives to the end of the handler and so spans the action and the refresh after it.
        const TListStorageElements::Busy busy(Devices(call.view));
        run(*device);
        call.view.Datos().ClearManagerFiles();
        call.view.Datos_Modificados(nullptr);
        // Comes last because the device may be replaced by the scan; nothing here uses it any
        // more.
        if (rescan) Devices(call.view).PostReScan();
    };
    return {id, TABLE_Element, handler, [](const CommandCall& call) {
                return CommandState{dynamic_cast<Device*>(call.element) != nullptr};
            }};
}

void LookForDevicesAgain(CommandCall& call) {
    TVisor_VarnoGPS& view = call.view;
    // Set before the scan is requested, so that its result can't be missed. It captures the view
    // and not `call`, which is over by the time the scan ends.
    Devices(view).onScanned = [&view] {
        // A list of 3 entries means 2 devices.
        const int found = Devices(view).Numero() - 1;  // the first is the computer
        // "Devices found: %d"
        view.Tool<StatusTexts>().Tell(DString().Dsprintf(PtrIdiomaDef->Comunicaciones[22114], found), true);
    };
    Devices(view).ClearScan();  // nobody tells what a phone has new
    Devices(view).PostReScan();
}

}  // namespace

TListStorageElements& Devices(TVisor_VarnoGPS& view) {
    // The cast is unchecked: it relies on the collection of OBJ_Devices being this class.
    return static_cast<TListStorageElements&>(*view.Datos().Collection(OBJ_Devices));
}

void ConnectDevices(TVisor_VarnoGPS& view) {
    // Asking for the tool comes first, since its constructor makes it the host of the list before
    // the scan is posted. The reference keeps the plug-in's answer in the tool, where the
    // connection dialog reads it later.
    bool& canDiscover = view.Tool<DevicesWindow>().canDiscover;
    canDiscover = ListaMapasPlugIn->Invoke(kDiscoveryPlugIn, "VarnoPlugIn_BonjourStart", nullptr);
    Devices(view).discovers = canDiscover && Config->Com.Conn_iPhone_Bonjour;
    Devices(view).PostReScan();
}

bool CopyToDevice(TVisor_VarnoGPS& view, TElementoGPS& e, TElementoGPS& target) {
    // Null if the target isn't a device. That is tested after the loop, so an element without a
    // file is reported first.
    auto* const device = dynamic_cast<TStorageElementBase*>(&target);
    std::vector<TElementoGPS*> sent;
    std::vector<TStringNomFitx> indexed;
    for (TElementoGPS* each : EachOf(e)) {
        // A member of a set has no file of its own.
        TElementoGPS* const file = IsMemberOfSet(*each) ? each->GetPersistentElem() : each;
        // "The device has no folder for such files."
        if (!file || !file->IsFile()) return view.ShowError(PtrIdiomaDef->Menu[22602]), false;
        // Two members of one set lead to the same file, which is sent once.
        if (!std::ranges::count(sent, file)) sent.push_back(file);
        // Remembered by name for later: only copies to a device of this class are entered in the
        // map index, and only once the copy has succeeded.
        if (each->Tipo() == OBJ_IndexedMap && dynamic_cast<TStorageElementDruvel_VarnoGPS_PC*>(device))
            indexed.push_back(each->nombre);
    }
    if (!device || sent.empty()) return false;
    const TListStorageElements::Busy busy(Devices(view));
    DeviceCopy copy(view, *device);
    // The error is empty if the user cancelled. In both cases the index stays as it was.
    if (!copy.Run(sent)) return view.ShowError(copy.error), false;
    // The index gets the path of the copy in the maps folder, not that of the source.
    for (const TStringNomFitx& map : indexed)
        view.Datos().Mapas().mapIndex->Anyade_Chart_Lista_Marcos(NameInFolder(map, Config->GetDirMapas()),
                                                                 false);
    if (!indexed.empty()) view.Modificado_Objetos(false, nullptr);
    ShowMessage(PtrIdiomaDef->Menu[1111], MB_Information);  // "It has been copied."
    return true;
}

CommandRows DeviceCommands() {
    using Call = CommandCall&;
    using App = TStorageElementDruvel_byIP;
    // Plain rows check their element themselves where they need one; those made by DeviceRow bring
    // the class check, the busy mark and the refresh. The two that pass true may leave a different
    // device behind, so they end with a new scan.
    return {
        {CMD_LookForDevicesAgain, TABLE_Global, LookForDevicesAgain},
        {CMD_ConnectDeviceByItsAddress, TABLE_Global, Click_Command_Comm_Connect_Druvel_byIP},
        // "This kind of connection isn't available on..."
        {CMD_ConnectDeviceByCable, TABLE_Global,
         [](Call) { ShowMessage(PtrIdiomaDef->Menu[22606], MB_Error); }},
        {CMD_ConnectSerialGps, TABLE_Global,
         [](Call call) { Devices(call.view).Click_Command_Comm_Connect_Serial_GPS(); }},
        {CMD_DisconnectDevice, TABLE_Element,
         [](Call call) { Devices(call.view).Click_Command_Popup_Archivo_DisconectDevice(*call.element); },
         OnKind(OBJ_Device)},
        {CMD_UpdateDevice, TABLE_AnyElement, UpdateDevice},
        {CMD_SendToDevice, TABLE_Element, Click_Command_Popup_SendTo_Device_N},
        {CMD_StatusReport, TABLE_Global, [](Call) { ShowReport(nullptr); }},
        DeviceRow(CMD_StatusReportOfDevice, [](Unit& unit) { ShowReport(&unit.Layout()); }),
        DeviceRow(CMD_SynchroniseNow, SynchroniseNow),
        DeviceRow(CMD_EraseDeviceSpeedCameras,
                  [](Unit& unit) { unit.Click_Command_Popup_Archivo_Update_Speedcams_Druvel(); }),
        DeviceRow(
            CMD_UpdateDeviceSoftware,
            [](Unit& unit) { DeviceUpdate(unit).Click_Command_Popup_Archivo_Update_Druvel(); }, true),
        DeviceRow(
            CMD_RepairDevice,
            [](Unit& unit) { DeviceUpdate(unit).Click_Command_Popup_Archivo_Repair_Druvel(); }, true),
        DeviceRow<App>(CMD_DownloadDeviceLogs,
                       [](App& app) { app.Click_Command_Popup_Archivo_Download_Logs(); }),
    };
}
