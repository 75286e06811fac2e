/*
 * Runs the option rows that need code of their own instead of one stored setting. A table, filled
 * once, holds the functions of each row by its number, and reading, changing and listing are
 * passed on to them. A row without an entry, or without the function asked for, answers false. The
 * class itself decides by row number what magnitude a row has and whether it can be seen, edited
 * or deleted. `aux` tells apart rows that share a number, such as the joystick's situations or the
 * kinds of folders.
 */
#include "view/options/TCampoConfigRaro.h"

#include "commands/Commands.h"
#include "files/translations/TIdiomaDef.h"
#include "online/accounts/Credentials.h"
#include "online/remote/TRemoteData.h"
#include "settings/TConfig.h"
#include "view/TVisor_VarnoGPS.h"
#include "view/online/OnlineParts.h"
#include "view/options/Joystick.h"
#include "view/options/SpecialRows.h"

// The functions write into one map in this order, so a later one can replace an entry of an
// earlier one.
static OptionRows& Rows() {
    static OptionRows rows = [] {
        OptionRows f;
        LanguageAndCoordinateRows(f);
        DeviceRows(f);
        FileRows(f);
        DataRows(f);
        JoystickRows(f);
        return f;
    }();
    return rows;
}

// The pointer stays valid because a std::map does not move its entries when others are added. Null
// means that no function serves this number.
static const OptionRow* Row(int number) {
    const auto i = Rows().find(number);
    return i == Rows().end() ? nullptr : &i->second;
}

static constexpr bool Between(int n, int first, int last) { return n >= first && n <= last; }
static constexpr bool IsJoystick(int n) { return Between(n, ROW_FirstAxis, ROW_NoJoystick); }
static constexpr bool IsFolderRow(int n) { return Between(n, ROW_FirstFolder, ROW_LastFolder); }

static constexpr auto kLanguageMagnitude = TEnumTipoMagnitudes(50);
// Used when the constructor registers a field. A row that is neither named here nor a folder gets
// no magnitude.
static TEnumTipoMagnitudes RowMagnitude(int n) {
    switch (n) {
        case ROW_Pointer:
        case ROW_AnimatedPointer:
            return MAG_Icon;
        case ROW_EllipsoidAltitude:
        case ROW_StaticNavigation:
        case ROW_GraphExtraFields:
        case ROW_GraphGradient:
        case ROW_GraphGround:
        case ROW_GraphLegend:
        case ROW_JoystickOn:
            return MAG_Boolean;
        case ROW_WaypointFontSize:
        case ROW_TrackColouring:
            return MAG_Counter;
        case ROW_WaypointFont:
            return MAG_Font;
        case ROW_Pointer3D:
            return MAG_Icon3D;
        case ROW_CircleAroundMe:
            return MagnitudeOfRadius();
        case ROW_Language:
            return kLanguageMagnitude;
        default:
            return IsFolderRow(n) ? MAG_Path : MAG_None;
    }
}

TCampoConfigRaro::TCampoConfigRaro(int number, int aux, const char* name, TEnumCampo id,
                                   TVisor_VarnoGPS_Comun* view)
    : TCampoConfigBase(view), numero(number), aux(aux) {
    campo = id;
    // With an id the row borrows a field that is already registered, so name, magnitude and
    // command are left alone.
    if (id != kNoField) return;
    DString key;
    key << "CnfR::" << number;
    // Each situation needs a field of its own: row 80 becomes "CnfR::80" for 0 and "CnfR::802" for
    // 2.
    if (aux) key << aux;
    command = number == ROW_FindGps ? CMD_FindGps : -1;
    campo = RegistraCampo(key, name, RowMagnitude(number), -1, command, 1);
}

bool TCampoConfigRaro::Retorna_Val_Campo_Global0(TValCampo& val, bool withUnit) {
    // Cleared first, so a row that cannot answer shows an empty text and not what the caller had
    // there before.
    val.texto = "";
    const OptionRow* f = Row(numero);
    return f && f->valor && f->valor(*this, val, withUnit);
}

bool TCampoConfigRaro::Modifica_Campo_Global(TValCampo& val, DString& error) {
    const OptionRow* f = Row(numero);
    return f && f->modify && f->modify(*this, val, error);
}

bool TCampoConfigRaro::Get_Lista_Campo(VectorP<TValCampo>& values) {
    const OptionRow* f = Row(numero);
    return f && f->lista && f->lista(*this, values);
}

TEnumTipoMagnitudes TCampoConfigRaro::Magnitud_Campo() const { return ::Magnitud_Campo(campo); }

bool TCampoConfigRaro::Campo_Global_Editable() const {
    // Joystick rows depend on the device and on being switched on; the other rows depend on their
    // number alone. Those excluded below only show something.
    if (IsJoystick(numero)) return Campo_Global_Editable_Raro_Joystick(numero, aux);
    return numero != ROW_GlobalField && numero != ROW_ExampleTrackName &&
           !Between(numero, ROW_CloudAccount, ROW_FriendsAccount);
}

bool TCampoConfigRaro::EsVisible(TCampoConfigBase* previous) const {
    const OptionRow* f = Row(numero);
    // Comes before the particular rules, so neither the joystick nor the row before is asked about
    // a row that the search has hidden.
    if (!encontrado || !f || (f->available && !f->available())) return false;
    if (IsJoystick(numero)) return EsVisible_Raro_Joystick(numero, aux);
    // A value of -1 hides this row altogether.
    if (numero == ROW_StaticNavigation) return Config->TiempoReal.UseStaticNavigation_p != -1;
    if (Between(numero, ROW_FirstFolder + 1, ROW_LastFolder) ||
        Between(numero, ROW_FirstSyncDevice + 1, ROW_LastSyncDevice)) {  // once the one before it is filled
        // With two folders filled, the third row appears empty, ready for another, and the fourth
        // stays hidden. The first of each group does not come here, and without a previous row the
        // answer is false.
        TValCampo val;
        return previous && previous->Retorna_Val_Campo_Global0(val, false) && val.texto.strlen();
    }
    return true;
}

bool TCampoConfigRaro::EsDeletable() const {
    // Only needed for the call; what counts is whether the account is signed in.
    DString user;
    switch (numero) {
        case ROW_CloudAccount:
            return GetLoginCredentials("Dropbox", user);
        case ROW_MakerAccount:
            return GetLoginCredentials("MyDruvel", user);
        case ROW_FriendsAccount:
            return GetLoginCredentials("Amigos", user);
        default:
            if (Between(numero, ROW_FirstFolder + 1, ROW_LastFolder)) {
                // The list is initialised before it is asked. The second folder row asks for entry
                // 1; the first one cannot be deleted.
                TConfigDirs& dirs = GetConfigDirListAux();
                dirs.Init(false);
                return dirs.Existe(numero - ROW_FirstFolder);
            }
            // Any synchronised device can be deleted, the first included; the remaining rows
            // cannot.
            return Between(numero, ROW_FirstSyncDevice, ROW_LastSyncDevice);
    }
}

// Hands out pointers into the settings, so a change through them takes effect there. When the
// answer is false, both are left as the caller had them.
bool TCampoConfigRaro::Get_DataField_List(TEnumCampo, TstringConfig*& setting, TstringConfigRtng*& profile) {
    auto& fields = Config->Campos;
    switch (numero) {
        case ROW_WaypointFields:
            setting = &fields.Fields_List_Waypoint, profile = &fields.Campos_Resumen_Waypoint;
            return true;
        case ROW_TrackFields:
            setting = &fields.Fields_List_Track, profile = &fields.Campos_Resumen_Track_;
            return true;
        case ROW_SectionAlarmFields:
            setting = &fields.Fields_List_TrackLegChangeAlarm;
            // This profile lies with the settings of tracks, unlike those of the other two rows.
            profile = &Config->Tracks.Campos_Resumen_TrackLegChangeAlarm;
            return true;
        default:
            return false;
    }
}

// Any other `aux` means the folders of maps.
TConfigDirs& TCampoConfigRaro::GetConfigDirListAux() const {
    auto& d = Config->Directorios;
    switch (aux) {
        case FOLDERS_Tracks:
            return d.Vuelos;
        case FOLDERS_Waypoints:
            return d.Balizas;
        case FOLDERS_Routes:
            return d.Rutas;
        case FOLDERS_Profiles:
            return d.Perfiles;
        case FOLDERS_Photos:
            return d.Fotos;
        default:
            return d.Maps2;
    }
}

bool TCampoConfigRaro::GetLoginCredentials(const char* service, DString& text) const {
    // Gives null without a view and also for a view of another class; both count as not signed in.
    auto* view = dynamic_cast<TVisor_VarnoGPS*>(visor);
    // The order matters: the remote data is only asked for once there is a view with a document.
    const bool signedIn = view && view->DatosC && Credentials(service, RemoteData(*view).client).IsLogIn();
    // Filled in both cases, so ready to be shown whatever the answer.
    text = signedIn ? Credentials::GetLogin(service) : DString(PtrIdiomaDef->Menu[980]);  // "Not signed in"
    return signedIn;
}
