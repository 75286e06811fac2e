#pragma once
#include <atomic>

#include "base/TStringNomFitx.h"
#include "files/ini/TConfiguracion.h"
#include "geo/colours/TColorIG.h"
#include "settings/SettingsGeneral.h"
#include "settings/SettingsLive.h"
#include "settings/SettingsMaps.h"
#include "settings/SettingsWindows.h"

// All that the user chose, in "gps.ini": `Config->General.num_idioma` is the key "num_idioma" of the section
// "General". A name that begins with a digit has "_" before it here, a space is a "_".
//
// A setting is read at its first use, an assignment is stored at once (TvarConfig.h). One that is read before
// `Init` keeps its default until `ReInit`. Any thread may read and assign settings; folder lists, ports and
// what this class does itself belong to the main thread.
class TConfig : public TConfiguracion {
    ProfileConfig profile_;

public:
    catalogue::General General{*this};
    catalogue::Files Files{*this};
    catalogue::Directorios Directorios{*this};
    catalogue::Com Com{*this};
    catalogue::Internet Internet{*this};
    catalogue::Registro Registro{*this};
    catalogue::Database Database{*this};
    catalogue::FKeys FKeys{*this};
    catalogue::Config Config{*this};
    catalogue::AutoOpen AutoOpen{*this};
    catalogue::_Default _Default{*this};
    catalogue::Units Units{*this};
    catalogue::Logbook Logbook{*this};
    catalogue::Race Race{*this};
    catalogue::RadiosVarno RadiosVarno{*this};
    catalogue::Iconos Iconos{*this};
    catalogue::Video Video{*this};
    catalogue::Fotos Fotos{*this};
    catalogue::Play Play{*this};
    catalogue::Bitmaps Bitmaps{*this};
    catalogue::Navigation Navigation{*this};
    catalogue::Marcas Marcas{*this};
    catalogue::Polilines Polilines{*this};
    catalogue::Windows Windows{*this, profile_};
    catalogue::Vistas Vistas{*this, profile_};
    catalogue::_3D _3D{*this, profile_};
    catalogue::_3Dlights _3Dlights{*this};
    catalogue::Mapa Mapa{*this};
    catalogue::Coordenadas Coordenadas{*this};
    catalogue::Colores Colores{*this};
    catalogue::Balizas Balizas{*this};
    catalogue::Graficas Graficas{*this};
    catalogue::Campos Campos{*this, profile_};
    catalogue::Tracks Tracks{*this, profile_};
    catalogue::DEM DEM{*this};
    catalogue::Rutas Rutas{*this, profile_};
    catalogue::TiempoReal TiempoReal{*this, profile_};
    catalogue::GPRS GPRS{*this};

    TConfigPuertos& puertos = Com;

    // Not stored.
    DString playIconsFolder, symbols3DFolder;     // set by Crea_Carpetas, with a final "/"
    static constexpr int kTextsCodepage = 65001;  // of the program's own texts
    std::atomic<int> Estado_Ploteo = 0;           // the live track: 1 is recorded, 0 not, -1 training
    std::atomic<bool> MayContinueTrack = false;   // the next track may go on in the last one's file
    std::atomic<bool> Log_NMEA = false;           // what a GPS sends goes to the log
    DString LiveHost, FriendsHost;                // positions are sent to, friends are asked
    float PickTolerancePixels = 15;               // how near the mouse must be to what it picks

    TConfig();
    ~TConfig() override;

    void Init() override;  // opens the file; a second call does nothing
    void ReInit();         // everything is read again
    void SetByDefault(DString& seed);
    static const char* ServidorHal();
    static const char* ServidorWeb();

    // The first folder of a list, or with `all` all, joined by ";". Valid until the setting changes.
    const char* GetDirMapas(bool all = false) const { return FolderOf(Directorios.Maps2, all); }
    const char* GetDirVuelos(bool all = false) const { return FolderOf(Directorios.Vuelos, all); }
    const char* GetDirWpts(bool all = false) const { return FolderOf(Directorios.Balizas, all); }
    const char* GetDirRutas(bool all = false) const { return FolderOf(Directorios.Rutas, all); }
    const char* GetDirFotos(bool all = false) const { return FolderOf(Directorios.Fotos, all); }
    const char* GetDirPerfiles(bool all = false) const { return FolderOf(Directorios.Perfiles, all); }
    // Other folders; they also answer the text that they wrote.
    const char* GetDirRadars(DString& folder, bool useSetting = true) const;  // false: where downloads go
    const char* GetDirPOIs(DString& folder) const;
    const char* GetDirMyDocs(DString& folder) const;

    // Gives every folder setting a real folder and creates it; `restore`: the default ones again.
    void Crea_Carpetas(bool restore);
    // For one setting that is "." or empty: a folder of that name below the program's data (type 0), the
    // documents (2), the application data (3), or the name itself. "" when it can't be created.
    void Crea_Carpeta_si_Punto(TstringConfig& folder, const char* name, int type);
    void Set_Path_Docs_Apple(const char* root, const char*, const char* cache, const char* temp);

    // Names that begin with a macro, "$(VarnoGPSMaps)/x.map", stay right when folders move. Both answer
    // whether they replaced something.
    bool Decodifica_MacrosVarnoGPS(TStringNomFitx& name) const;
    bool Codifica_MacrosVarnoGPS(TStringNomFitx& name) const;
    DString GetMacroRealDir(int i) const;  // without a final "/"; "" for no macro

    // The list of a kind: "M" maps, "T" tracks, "W" waypoints, "R" routes, "D" elevations, "F" photos,
    // "P" profiles; else the general one.
    TConfigRecent& GetConfigRecent(const DString& letter);
    void ClearRecents();

    TColorIG ColorFondoMapa() const;  // black at night
    bool IsValueEditable(const DString& sec, const DString& key) const;

private:
    static const char* FolderOf(const TConfigDirs& list, bool all);
    void CreateFoldersOfList(TConfigDirs& list, const char* name);

    bool joined_ = false;  // to what lower rooms ask for
    bool initialised_ = false;
};

// There from before `main` until the end of the program deletes it.
extern TConfig* Config;

bool HasDeviceCamera();
