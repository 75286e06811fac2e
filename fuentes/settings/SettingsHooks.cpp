#include "settings/SettingsHooks.h"

#include "base/System.h"
#include "base/TRegistroUsuario.h"
#include "base/TUnidades.h"
#include "drawing/DrawingHooks.h"
#include "drawing/symbols/SymbolSettings.h"
#include "drawing/text/TextEngineSettings.h"
#include "files/folders/TGestorArchivosTemporales.h"
#include "files/translations/TIdiomaDef.h"
#include "geo/GeoHooks.h"
#include "net/NetOptions.h"
#include "net/http/HttpTransfer.h"
#include "settings/HostSettings.h"
#include "settings/MachineId.h"
#include "settings/TConfig.h"

// The setting that holds the unit of a magnitude; null: it has none.
static TintConfig* Unit(TEnumTipoMagnitudes quantity) {
    auto& u = Config->Units;
    switch (quantity) {
        case MAG_Distance:
            return &u.Unidad_Distancia;
        case MAG_Radio:
            return &u.Unidad_Anillo;
        case MAG_Speed:
        case MAG_Speed2:
            return &u.Unidad_Velocidad;
        case MAG_Altitude:
            return &u.Unidad_Alturas;
        case MAG_Depth:
            return &u.Unidad_Profundidad;
        case MAG_VerticalSpeed:
            return &u.Unidad_Vario;
        case MAG_Temperature:
            return &u.Unidad_Temperatura;
        case MAG_Acceleration:
            return &u.Unidad_Aceleracion;
        case MAG_MapScale:
            return &u.Unidad_Escala_Mapa;
        case MAG_Area:
            return &u.Unidad_Area;
        case MAG_Energy:
            return &u.Unidad_Energia;
        default:
            return nullptr;
    }
}

// Sailors read miles and knots until they choose otherwise.
static int UsualUnit(TEnumTipoMagnitudes magnitude) {
    if (!Registro.EsVarnoGPS_Vuz() || !Config->Units.Usar_Unidades_Marinas) return -1;
    if (magnitude == MAG_Speed) return UNI_Knot;
    return magnitude == MAG_Distance || magnitude == MAG_Radio ? UNI_NauticalMile : -1;
}

void JoinSettings(TConfig& config) {
    Unidades.ReadChosen = [](TEnumTipoMagnitudes m) {
        const TintConfig* u = Unit(m);
        const int chosen = u ? u->GetValor() : -1;
        return chosen < 0 ? UsualUnit(m) : chosen;
    };
    Unidades.SaveChosen = [](TEnumTipoMagnitudes m, TEnumUnidades unit) {
        if (TintConfig* u = Unit(m)) *u = unit;
    };
    TIdiomaDef::LanguageFunction = [] { return Config->General.num_idioma.GetValor(); };
    TIdiomaDef::FuncCodepage = [] { return TConfig::kTextsCodepage; };
    GeoHooks.Recent_Datums = &config.Files.Recent_Datums;
    GeoHooks.Guarda = [&config](const char* key, int value) {
        config.SetValorStr("Coordenadas", key, std::to_string(value).c_str());
    };

    InstallNetHooks();
    BindHostSettings(config);
    NetOptions.SettingOfHost = [&friends = config.GPRS.GPRS_Friends_Sending_Host__](const char* host) {
        const bool ofFriends = !HostOf(HostAddress(friends.d_str())).Strcmpi(host);
        const DString setting = ofFriends ? "[GPRS] GPRS_Friends_Sending_Host__" : SettingOfHost(host);
        return setting.strlen() ? WithSettingsFile(setting) : setting;
    };
    NetOptions.Proxy = [&internet = config.Internet] {
        return ProxySettings{internet.Proxy_Name.d_str(), internet.Proxy_Port.GetValor(),
                             internet.Proxy_User.d_str(), internet.Proxy_Password.d_str()};
    };

    DrawingHooks.DownloadsFolder = [&config]() -> TStringNomFitx {
        return config.Internet.Save_Downloads_Permanent ? config.Directorios.dir_downloads.d_str()
                                                        : DString();
    };
    DrawingHooks.TemporaryFolder = [&config] { return TStringNomFitx(config.Directorios.Temporal.d_str()); };
    auto& folders = config.Directorios;
    GestorArchivosTemporales.Bind({[&folders] { return TStringNomFitx(folders.Temporal.d_str()); },
                                   [&folders] { return folders.num_temp.GetValor(); },
                                   [&folders](int next) { folders.num_temp = next; }});
    TextEngineSettings.num_idioma = [&config] { return config.General.num_idioma.GetValor(); };
    TextEngineSettings.dir_fonts_extended = [&config] {
        return TStringNomFitx(config.Directorios.dir_fonts_extended.d_str());
    };
    TextEngineSettings.Temporal = [&config] { return TStringNomFitx(config.Directorios.Temporal.d_str()); };
    const auto& icons = config.Directorios.IconosBalizas_Combo_2;
    SymbolSettings.IconosBalizas_Combo_2 = [&icons] { return icons.d_str(); };
    config.Listen(icons, [] { SymbolSettings.changes++; });
    SymbolSettings.DecodeMacros = [&config](TStringNomFitx& n) { config.Decodifica_MacrosVarnoGPS(n); };
    DrawingHooks.Usar_Texturas_24 = [&config] { return config._3D.Usar_Texturas_24.GetValor(); };

    const auto follow = [&config](auto& value, auto& setting) {
        config.Listen(setting, [&] { value = setting.GetValor(); });
    };
    auto& coords = config.Coordenadas;
    follow(GeoHooks.Datum, coords.Datum);
    follow(GeoHooks.DatumDisplay, coords.DatumDisplay);
    follow(GeoHooks.Sistema, coords.Sistema);
    follow(GeoHooks.Default_UTM_Zone, coords.Default_UTM_Zone);
    follow(GeoHooks.Modo_Grados_Min_Seg, coords.Modo_Grados_Min_Seg);
    follow(GeoHooks.Precision_Display, coords.Precision_Display);
    follow(GeoHooks.Friction_Inertial_Panning, config.Vistas.Friction_Inertial_Panning);

    const auto& ram = config.Mapa.Maximum_MegaRAM_for_Maps;
    config.Listen(ram, [&] { TGestorRAM::Limit = ram * 1048576.0; });
    const auto& colours = config.Colores.Basic__Colors;
    config.Listen(colours, [&] { TColoresIG::Lee_Predeterminados(colours); });
}

void ReleaseSettings() {
    Unidades.ReadChosen = nullptr;
    Unidades.SaveChosen = nullptr;
    TIdiomaDef::LanguageFunction = nullptr;
    GeoHooks.Recent_Datums = nullptr;
    GeoHooks.Guarda = nullptr;
    NetOptions = {};
    ReleaseHostSettings();
    DrawingHooks.DownloadsFolder = nullptr;
    DrawingHooks.TemporaryFolder = nullptr;
    DrawingHooks.Usar_Texturas_24 = nullptr;
    GestorArchivosTemporales.Bind({});
    TextEngineSettings = {};
    SymbolSettings.IconosBalizas_Combo_2 = nullptr;
    SymbolSettings.DecodeMacros = nullptr;
}

// As in "gps.default", for one edition only.
static void ChangeDefaultsFor(TRegistroUsuario::Edition edition) {
    constexpr char kSection[] = "TiempoReal", kLiveData[] = "Campos_Status_MovingMap2";
    if (edition == TRegistroUsuario::Edition::Ulsen) {
        Config->ChangeDefault(kSection, kLiveData, Config->TiempoReal.Campos_Status_MovingMap2__Ulsen);
        Config->ChangeDefault("Tracks", "TrackLegMode", "1");  // thermals
        // Who flies a task is mostly far from its line: that alarm waits until he switches it on.
        Config->ChangeDefault("Alarms", "317", "1,0,50,0,0,1,offroute.wav,60,0");
    } else if (edition == TRegistroUsuario::Edition::Vuz) {
        // Speed, course, position, depth, distances to the route and to the destination.
        Config->ChangeDefault(kSection, kLiveData, "21,22,19,2603,317,301,");
        // By boat, and by car along the roads.
        Config->ChangeDefault(kSection, "Vehicle_Type", "3,3,3,3,2,2,3,2");
    }
}

void TRegistroUsuario::ReadEdition() {
    DString name = Config->General.Edition.d_str();
    name.Saca_EspaciosTabs_AntesDespues();
    edition_ = name.Strcmpi("Ulsen") == 0 ? Edition::Ulsen
               : name.Strcmpi("Vuz") == 0 ? Edition::Vuz
                                          : Edition::Perdo;
    ChangeDefaultsFor(edition_);
}

bool TRegistroUsuario::GetDatosLogin(DString& login, DString& machine) {
    Obten_ID_Maquina(machine);
    Config->GetValorStr("Registro", "User_Login2", login);
    return login.strlen() > 0;
}

void TRegistroUsuario::GetDatosPrograma(DString& picture, unsigned& color, DString& dir) {
    picture = "title.png";
    color = TColoresIG::Black.color;
    dir = TStringNomFitx::Ret_Path_Exe();
}

void TRegistroUsuario::SetNomPrograma_IdiomaGPS_1() { TIdiomaDef::SetProgramName("VarnoGPSPerdo"); }
