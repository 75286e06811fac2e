/*
 * Keeps the list of loaded plug-ins and passes requests on to them, by index or by file name.
 * Init1 empties the list and marks it as loading; Init2 then registers what the folder holds and
 * clears the mark. The exclusive lock is held just to append or to unload, and readers fetch one
 * pointer at a time under the shared lock, so they can go on while Init2 appends. Their pointers
 * stay good until Cierra, because a growing vector moves the owners and not the plug-ins.
 */
#include "mapindex/host/TListaMapasPlugIn.h"

#include "base/TMonitorProc.h"
#include "files/folders/TIteradorFitx.h"
#include "mapindex/host/Channels.h"
#include "mapindex/host/TFormatMapaPlugIn.h"

TListaMapasPlugIn* const ListaMapasPlugIn = new TListaMapasPlugIn;

TListaMapasPlugIn::TListaMapasPlugIn() : TElementoGPS(OBJ_None, nullptr) {}
TListaMapasPlugIn::~TListaMapasPlugIn() { Cierra(); }

void TListaMapasPlugIn::Init1(const char* user, const char* password, DString&) {
    Cierra();
    user_ = user, password_ = password;
    // Set before Init2 starts, so that a thread that begins to wait between the two calls does not
    // take the list for complete.
    loading_ = true;
    if (this == ListaMapasPlugIn) FillHooks();
}

void TListaMapasPlugIn::Init2(DString& error, TMonitorProc* monitor) {
    const std::filesystem::path data = TStringNomFitx::Ret_Path_Exe().c_str();
    Lee_PlugIns_Dir((data / "../plugins/VarnoPlugIn_*.so").lexically_normal().c_str(), error, monitor);
    loading_ = false;
}

void TListaMapasPlugIn::Init(const char* user, const char* password, DString& error) {
    Init1(user, password, error);
    Init2(error, nullptr);
}

int TListaMapasPlugIn::Registra_DLL(const TStringNomFitx& path, DString& error) {
    auto plugIn = std::make_unique<TFormatMapaPlugIn>(nullptr);
    if (!plugIn->Init_DLL(path, user_, password_, error)) return -1;
    plugIn->padre = this;
    // Init_DLL has run without the lock, so readers wait just for the append. The lock also covers
    // the size, from which the index comes.
    const std::unique_lock lock(mutex_);
    plugIns_.push_back(std::move(plugIn));
    return int(plugIns_.size()) - 1;
}

int TListaMapasPlugIn::Lee_PlugIns_Dir(const TStringNomFitx& pattern, DString& error, TMonitorProc* monitor) {
    int seen = 0;
    for (TIteradorFitx file(pattern); file.Siguiente(); seen++) {
        const DString name = file.nom_fitx_ext();
        // Passed over, but still counted: with five files, of which one is loaded already and one
        // fails, the result is 5.
        if (BuscaPlugInNombre(name) >= 0) continue;
        if (monitor) monitor->Process = name;
        if (DString reason; Registra_DLL(file, reason) < 0)
            error << "Error reading plugin: " << name << " " << reason << "\r\n";
    }
    return seen;
}

void TListaMapasPlugIn::WaintUntillAllLoaded(TMonitorProc* monitor) const {
    constexpr int kPollMs = 100;
    while (loading_ && !TMonitorProc::HayStop(monitor)) TMonitorProc::Sleep(monitor, kPollMs);
}

void TListaMapasPlugIn::Cierra() {
    const std::unique_lock lock(mutex_);
    for (const auto& plugIn : plugIns_) {
        // Runs under the exclusive lock, so a plug-in's Cierra must not come back to PlugIn or
        // All: the mutex is not recursive.
        plugIn->Cierra();
        plugIn->padre = nullptr;
    }
    plugIns_.clear();
    joystick_ = -1;
}

TFormatMapaPlugIn* TListaMapasPlugIn::PlugIn(int index) const {
    const std::shared_lock lock(mutex_);
    // A negative index becomes a huge size_t, so the -1 of a failed search gives null too.
    return size_t(index) < plugIns_.size() ? plugIns_[size_t(index)].get() : nullptr;
}

std::vector<TFormatMapaPlugIn*> TListaMapasPlugIn::All() const {
    std::vector<TFormatMapaPlugIn*> all;
    while (TFormatMapaPlugIn* next = PlugIn(int(all.size()))) all.push_back(next);
    return all;
}

int TListaMapasPlugIn::BuscaPlugInNombre(const char* fileName) const {
    for (int i = 0; const TFormatMapaPlugIn* plugIn = PlugIn(i); i++)
        if (!plugIn->nombre.nom_fitx_ext().Strcmpi(fileName)) return i;
    return -1;
}

bool TListaMapasPlugIn::Invoke(const char* fileName, const char* entryPoint, void* argument) const {
    const TFormatMapaPlugIn* plugIn = PlugIn(BuscaPlugInNombre(fileName));
    int (*call)(void*) =
        EntryPoints::Symbol{plugIn ? GetProcAddressK(plugIn->entry.library, entryPoint) : nullptr};
    DString ignored;
    // The low byte of the answer decides: 1 is true, 256 is false.
    return call && CallPlugIn(ignored, "", [&](TStringPlugIn*) { return uint8_t(call(argument)) != 0; });
}

void TListaMapasPlugIn::SetMainCallBack(TMainCallbackPlugIn callback, void* context) const {
    for (const TFormatMapaPlugIn* plugIn : All())
        if (TStringPlugInPriv ignored; plugIn->entry.Set_CallbackMainVarno)
            plugIn->entry.Set_CallbackMainVarno(callback, context, &ignored);
}

void TListaMapasPlugIn::ReLogin(const char* user, const char* password) {
    // Kept as well, because Registra_DLL hands them to the plug-ins that are loaded later.
    user_ = user, password_ = password;
    DString ignored;
    for (const TFormatMapaPlugIn* plugIn : All()) plugIn->Login(user_, password_, ignored);
}

DString TListaMapasPlugIn::Descripcion() const {
    DString text;
    for (const TFormatMapaPlugIn* plugIn : All()) text << plugIn->nombre.nom_fitx_ext() << ",\r\n";
    return text;
}

TDibIG* TListaMapasPlugIn::GetIcon(int& icon, TStringNomFitx& file) {
    icon = TFormatMapaPlugIn::kIcon;
    file = "";
    return nullptr;
}

int TListaMapasPlugIn::ObtenHijos_Adv(VectorP<TElementoGPS>& children, TObtenHijosParams*) {
    for (TFormatMapaPlugIn* plugIn : All()) children.Anyade(plugIn);
    return children.Numero();
}

bool TListaMapasPlugIn::Busca_Elemento_GPS(const TElementoGPS& element) const {
    // Identity counts here, not equal contents.
    return &element == this ||
           std::ranges::any_of(All(), [&](const TElementoGPS* e) { return e == &element; });
}
