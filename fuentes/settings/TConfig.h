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
    TPerfilConfig perfil_;

public:
    catalogo::General General{*this};
    catalogo::Files Files{*this};
    catalogo::Directorios Directorios{*this};
    catalogo::Com Com{*this};
    catalogo::Internet Internet{*this};
    catalogo::Registro Registro{*this};
    catalogo::Database Database{*this};
    catalogo::FKeys FKeys{*this};
    catalogo::Config Config{*this};
    catalogo::AutoOpen AutoOpen{*this};
    catalogo::_Default _Default{*this};
    catalogo::Units Units{*this};
    catalogo::Logbook Logbook{*this};
    catalogo::Race Race{*this};
    catalogo::RadiosVarno RadiosVarno{*this};
    catalogo::Iconos Iconos{*this};
    catalogo::Video Video{*this};
    catalogo::Fotos Fotos{*this};
    catalogo::Play Play{*this};
    catalogo::Bitmaps Bitmaps{*this};
    catalogo::Navigation Navigation{*this};
    catalogo::Marcas Marcas{*this};
    catalogo::Polilines Polilines{*this};
    catalogo::Windows Windows{*this, perfil_};
    catalogo::Vistas Vistas{*this, perfil_};
    catalogo::_3D _3D{*this, perfil_};
    catalogo::_3Dlights _3Dlights{*this};
    catalogo::Mapa Mapa{*this};
    catalogo::Coordenadas Coordenadas{*this};
    catalogo::Colores Colores{*this};
    catalogo::Balizas Balizas{*this};
    catalogo::Graficas Graficas{*this};
    catalogo::Campos Campos{*this, perfil_};
    catalogo::Tracks Tracks{*this, perfil_};
    catalogo::DEM DEM{*this};
    catalogo::Rutas Rutas{*this, perfil_};
    catalogo::TiempoReal TiempoReal{*this, perfil_};
    catalogo::GPRS GPRS{*this};

    TConfigPuertos& puertos = Com;

    // Not stored.
    DString dir_icons_play, dir_symbols_3D;           // set by Crea_Carpetas, with a final "/"
    static constexpr int Codepage_Textos = 65001;     // of the program's own texts
    std::atomic<int> Estado_Ploteo = 0;               // the live track: 1 is recorded, 0 not, -1 training
    std::atomic<bool> Puede_Continuar_Track = false;  // the next track may go on in the last one's file
    std::atomic<bool> Log_NMEA = false;               // what a GPS sends goes to the log
    DString Host_Emision, Host_Amigos;                // positions are sent to, friends are asked
    float Tolerancia_Pixels = 15;                     // how near the mouse must be to what it picks

    TConfig();
    ~TConfig() override;

    void Init() override;  // opens the file; a second call does nothing
    void ReInit();         // everything is read again
    void SetByDefault(DString& semilla);
    static const char* ServidorHal();
    static const char* ServidorWeb();

    // The first folder of a list, or with `todas` all, joined by ";". Valid until the setting changes.
    const char* GetDirMapas(bool todas = false) const { return Dir(Directorios.Maps2, todas); }
    const char* GetDirVuelos(bool todas = false) const { return Dir(Directorios.Vuelos, todas); }
    const char* GetDirWpts(bool todas = false) const { return Dir(Directorios.Balizas, todas); }
    const char* GetDirRutas(bool todas = false) const { return Dir(Directorios.Rutas, todas); }
    const char* GetDirFotos(bool todas = false) const { return Dir(Directorios.Fotos, todas); }
    const char* GetDirPerfiles(bool todas = false) const { return Dir(Directorios.Perfiles, todas); }
    // Other folders; they also answer the text that they wrote.
    const char* GetDirRadars(DString& carpeta, bool usa_ajuste = true) const;  // false: where downloads go
    const char* GetDirPOIs(DString& carpeta) const;
    const char* GetDirMyDocs(DString& carpeta) const;

    // Gives every folder setting a real folder and creates it; `repone`: the default ones again.
    void Crea_Carpetas(bool repone);
    // For one setting that is "." or empty: a folder of that name below the program's data (tipo 0), the
    // documents (2), the application data (3), or the name itself. "" when it can't be created.
    void Crea_Carpeta_si_Punto(TstringConfig& carpeta, const char* nombre, int tipo);
    void Set_Path_Docs_Apple(const char* raiz, const char*, const char* cache, const char* temp);

    // Names that begin with a macro, "$(VarnoGPSMaps)/x.map", stay right when folders move. Both answer
    // whether they replaced something.
    bool Decodifica_MacrosVarnoGPS(TStringNomFitx& nombre) const;
    bool Codifica_MacrosVarnoGPS(TStringNomFitx& nombre) const;
    DString GetMacroRealDir(int i) const;  // without a final "/"; "" for no macro

    // The list of a kind: "M" maps, "T" tracks, "W" waypoints, "R" routes, "D" elevations, "F" photos,
    // "P" profiles; else the general one.
    TConfigRecent& GetConfigRecent(const DString& letra);
    void ClearRecents();

    TColorIG ColorFondoMapa() const;  // black at night
    bool IsValueEditable(const DString& sec, const DString& clave) const;

private:
    static const char* Dir(const TConfigDirs& lista, bool todas);
    void Crea_Carpetas_Lista(TConfigDirs& lista, const char* nombre);

    bool unido_ = false;  // to what lower rooms ask for
    bool iniciado_ = false;
};

// There from before `main` until the end of the program deletes it.
extern TConfig* Config;

bool HasDeviceCamera();
