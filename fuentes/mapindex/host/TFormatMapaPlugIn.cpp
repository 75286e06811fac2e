/*
 * Loads a plug-in's library, agrees on version and codepage, logs in and learns which kinds of
 * file it serves. Init_DLL runs these steps in order and stops at the first that fails, with a
 * text in `error`. What they fill in is what Serves and the requests go by later, until Cierra
 * takes the entry points away and unloads the library.
 */
#include "mapindex/host/TFormatMapaPlugIn.h"

#include "base/ExtensionSpellings.h"
#include "mapindex/host/Channels.h"
#include "settings/TConfig.h"

bool TFormatMapaPlugIn::Init_DLL(const TStringNomFitx& path, const char* user, const char* password,
                                 DString& error) {
    nombre = path;
    DString reason;
    entry = EntryPoints{OpenSharedLibrary(path, reason)};
    if (!entry.library) return Fail(error, DString("Error in dlopen ") << reason << " " << path);
    try {
        // A failure here leaves the library loaded; Cierra, which the destructor calls too,
        // unloads it.
        return Handshake(user, password, error) && ReadTypes(error);
    } catch (...) {
        return Fail(error, "Error Initializing.");
    }
}

bool TFormatMapaPlugIn::Handshake(const char* user, const char* password, DString& error) {
    constexpr int kHostCodepage = 1;
    const DString name = nombre.nom_fitx_ext();
    if (!entry.Version)
        return Fail(error, DString("Error: Function VarnoPlugIn_Version not found. ") << name);
    version = entry.Version();
    if (version < PLUGIN_OldestVersion || version > PLUGIN_Version)
        return Fail(error, DString("Error: This PlugIn is compatible with an older version of VarnoGPS. ")
                               << name);

    if (entry.GetCodepage) codepage = entry.GetCodepage();
    // Codepage 1 is the program's own, so it becomes 0 and InItsCodepage leaves texts alone.
    if (codepage == kHostCodepage) codepage = 0;
    if (entry.VersionStr) description = entry.VersionStr();
    if (entry.VersionPriv) ownVersion = entry.VersionPriv();
    // From here on texts are converted for the plug-in, so its codepage must be known by now.
    if (entry.SetTempFolder) entry.SetTempFolder(InItsCodepage(Config->Directorios.Temporal.d_str()));

    if (!entry.Init) return Fail(error, "Error: Function Ptr_VarnoPlugIn_Init not found.");
    int unused = 0;
    // Cierra calls the plug-in's Close only if this succeeded.
    initialised_ = entry.Init(&unused);
    return initialised_ ? Login(user, password, error) : Fail(error, "Error Initializing.");
}

bool TFormatMapaPlugIn::ReadTypes(DString& error) {
    if (!entry.GetTipoArchivos)
        return Fail(error, "Error: Function Ptr_VarnoPlugIn_GetTipoArchivos not found.");
    const char* text = entry.GetTipoArchivos();
    if (!text) return Fail(error, "Error in function Ptr_VarnoPlugIn_GetTipoArchivos.");
    const TPalabrasStr items(DString(text), "|", -1, true);
    // Items come in threes: code, description, extension. An incomplete group at the end is
    // ignored.
    for (int i = 0; i + 2 < items.Numero; i += 3) {
        const int code = DString(items[i]).atoi();
        types.push_back(
            {code % PLUGIN_TYPE_Writable, items[i + 1], items[i + 2], code / PLUGIN_TYPE_Writable == 1});
    }
    const bool hasRasters = std::ranges::count(types, PLUGIN_TYPE_Raster, &TTipotFitxPlugIn::kind) > 0;
    return !hasRasters || (entry.Abre_Raster && entry.Abre_Zona && entry.Cierra_Raster) ||
           Fail(error, "Error: Raster functions not found.");
}

bool TFormatMapaPlugIn::Login(const char* user, const char* password, DString& error) const {
    TLoginPlugIn login{.user = user ? user : "", .password = password ? password : ""};
    return CallPlugIn(error, "Exception in VarnoPlugIn_InitLogin", [&](TStringPlugIn* err) {
        // InitLogin2 can refuse the user. The older InitLogin gives no answer, so it counts as
        // accepted, as does having neither.
        if (entry.InitLogin2) return entry.InitLogin2(&login, err);
        if (entry.InitLogin) entry.InitLogin(login.user, login.password);
        return true;
    });
}

void TFormatMapaPlugIn::Cierra() {
    // Emptying `entry` first makes a second call harmless: it finds no library and returns.
    const EntryPoints closing = std::exchange(entry, {});
    if (!closing.library) return;
    try {
        if (std::exchange(initialised_, false) && closing.Close) closing.Close();
    } catch (...) {
        return;  // it may still be at work: its code stays
    }
    CloseSharedLibrary(closing.library);
}

bool TFormatMapaPlugIn::Serves(int kind, const char* extension, bool writing) const {
    // The first entry with this kind and extension decides, even if a later one could write. An
    // empty extension never matches.
    for (const TTipotFitxPlugIn& type : types)
        if (type.kind == kind && *extension && IsSameExtension(type.extension, extension))
            return type.writable || !writing;
    return false;
}

DString TFormatMapaPlugIn::InItsCodepage(const CDString& text) const {
    DString converted = text;
    if (codepage) converted.ChangeCodepage(codepage);
    return converted;
}

TDibIG* TFormatMapaPlugIn::GetIcon(int& icon, TStringNomFitx& file) {
    icon = kIcon;
    file = "";
    return nullptr;
}
