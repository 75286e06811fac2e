#pragma once
#include <functional>

#include "base/DString.h"
#include "base/TStringNomFitx.h"
#include "base/Vectors.h"
#include "elements/TTipoObjetoGPS.h"

// The program's vocabulary of files: which formats a file dialog offers, and which element reads a file.
//
// A dialog has a kind (ETipoArchivo), such as tracks or maps. It offers formats (ESubtipoArchivo), each with
// a description and extensions. The formats' numbers reach the writers in the option "/subtipo=10".
//
// Dialogs and remembered folders belong to the main thread; TipoExtension may be called from any.

enum ETipoArchivo : int {
    TA_None = -1,
    TA_Vuelos = 0,               // track files
    TA_VuelosTexto = 1,          // tracks imported from text or CSV
    TA_Mapas = 2,                // map files
    TA_Imagenes = 3,             // pictures (icons of commands and properties)
    TA_Balizas = 4,              // waypoint files
    TA_Rutas = 5,                // route files
    TA_Texto = 8,                // plain text files
    TA_Iconos = 9,               // waypoint icons
    TA_Iconos3D = 10,            // 3D icons
    TA_Html = 11,                // web pages
    TA_Perfiles = 13,            // workspaces
    TA_Relieves = 14,            // elevation models (open or save)
    TA_Relieve3DR = 15,          // 3DR elevation models
    TA_RelievesDEM = 16,         // elevation model elements
    TA_DibujosVectoriales = 21,  // CAD vector drawings
    TA_RelievesCrear = 22,       // elevation files that are created or joined
    TA_RelievesImportar = 23,    // sources for importing elevation data
    TA_MapasVectoriales = 24,    // vector maps
    TA_CalibracionIMP = 25,      // IMP calibration files
    TA_FastVectorMaps = 26,      // a part of a fast vector map
    TA_ImagenesCalibrar = 27,    // raster images to calibrate
    TA_ImagenesImportar = 28,    // images and CAD drawings to import as maps
    TA_MapasImportados = 29,     // targets of a map import (IMP, MPV, 3DR)
    TA_ImagenExportar = 30,      // picture export
    TA_MapasRaster = 31,         // raster map output
    TA_MapasConvertir = 32,      // maps to convert
    TA_RMAP = 33,                // RMAP raster maps
    TA_CSV = 34,                 // CSV tables
    TA_Polares = 35,             // glider polar curves
    TA_LibroVuelos = 36,         // flight log books
    TA_OLC = 37,                 // contest files
    TA_Zip = 39,                 // ZIP archives
    TA_SonidosAlarma = 40,       // alarm sounds or programs
    TA_Ejecutables = 41,         // programs
    TA_ZipTar = 42,              // ZIP or TAR.GZ archives
    TA_General = 43,             // every kind of file the program opens (the general Open command)
    TA_Pulsos = 44,              // heart-rate records
    TA_Cualquiera = 45,          // any file
    TA_Descarga = 46,            // any file (targets of downloads)
    TA_Video = 47,               // AVI videos
    TA_Sonidos = 48,             // sounds
    TA_BalizasTexto = 50,        // waypoints imported from text or CSV
    TA_Scripts = 51,             // script files
    TA_Fotos = 52,               // photos
    TA_DBF = 53,                 // DBF tables
    TA_Hipsometricos = 54,       // hypsometric colour scales
    TA_Capas = 55,               // layer definitions
    TA_RutasVuelos = 56,         // routes and tracks together
    TA_Esquemas = 57,            // schemas for importing text files
    TA_Multimedia = 58,          // pictures, sounds, videos, texts and web pages
    TA_PerfilesGPX = 59,         // element sets saved as GPX or KML
    TA_Creadores = 60,           // map-creation scripts
    TA_HyperMaps = 70,           // maps made of others
    TA_NewVectorMap = 71,        // a vector map to draw on
    TA_Recordings = 72,          // tracks that grow while they are recorded
};

enum ESubtipoArchivo : int {
    ST_All = -1,  // the entry for all formats of a dialog
    ST_TRK = 0,
    ST_IGC = 1,
    ST_IGZ = 2,
    ST_PLT = 3,
    ST_CSV_Track = 4,
    ST_CMP = 5,
    ST_TXT_Track = 6,
    ST_APRS = 7,
    ST_NMEA = 8,
    ST_TXT_Tracks = 9,
    ST_GPX_Track = 10,
    ST_LOG = 11,
    ST_KMZ_Track = 12,
    ST_BTRK = 13,
    ST_TCX = 14,
    ST_BORDER = 15,
    ST_JSON_Track = 16,
    ST_BMP = 100,
    ST_JPG = 101,
    ST_ECW = 103,
    ST_TIF = 104,
    ST_RMAP_Imagen = 105,
    ST_SID = 106,
    ST_RAS = 107,
    ST_GIF = 110,
    ST_JP2 = 112,
    ST_ICO = 190,
    ST_MPV = 200,
    ST_MPVF = 201,
    ST_IMP = 202,
    ST_MAP_Ozi = 203,
    ST_DBX = 205,
    ST_TFW = 208,
    ST_JGW = 209,
    ST_RMAP = 210,
    ST_OpenAir = 211,
    ST_MrSID = 213,
    ST_IMG = 216,
    ST_HMAP = 217,
    ST_GML = 218,
    ST_MP = 219,
    ST_DGN = 303,
    ST_E00 = 304,
    ST_SHP = 305,
    ST_DWG = 306,
    ST_DXF = 307,
    ST_HDR = 500,
    ST_3DR = 501,
    ST_VDEM = 502,
    ST_RIMINI = 503,
    ST_TXT_Dem = 504,
    ST_Grupo_Vuelos = 600,
    ST_Grupo_Balizas = 601,
    ST_Grupo_Mapas = 602,
    ST_Grupo_Relieves = 604,
    ST_WPT = 700,
    ST_TXT_Balizas = 702,
    ST_TXT_Waypoints = 704,
    ST_GPX_Balizas = 705,
    ST_KMZ_Balizas = 706,
    ST_UPT = 707,
    ST_LOC = 709,
    ST_BWPT = 710,
    ST_RTE = 800,
    ST_OLC_Ruta = 801,
    ST_TXT_Rutas = 802,
    ST_GPX_Rutas = 803,
    ST_RTE_Magellan = 804,
    ST_3DI = 900,
    ST_3DS = 901,
    ST_Cualquiera = 1000,
    ST_CSV = 1001,
    ST_VGS = 1100,
    ST_CJT = 1200,
    ST_GPX_Perfil = 1201,
    ST_KMZ_Perfil = 1202,
    ST_DBF = 1400,
    ST_HIPCOLRS = 1500,
    ST_VLAY = 1600,
    ST_VLAYB = 1601,
    ST_SCHEMA_TXT = 1700,
    ST_Imagenes = 1800,
    ST_Sonidos = 1801,
    ST_Videos = 1802,
    ST_Textos = 1803,
    ST_Html = 1804,
    ST_PlugIn = 20000,  // any format of a plug-in
};

// One format that a dialog offers.
struct TDatosSubtipo {
    VectorS<DString> extensiones{5, 5};  // without the dot; the entry for all formats has one, ""
    DString carpeta;                     // or several, joined by ";", where such files lie; may be ""
    ESubtipoArchivo subtipo = ST_All;
    ETipoArchivo tipo = TA_None;  // of the dialog
};

// The formats of one dialog, in its order. They are built together with the toolkit's filter text, "Tracks
// (*.TRK)|*.TRK|CSV File|*.CSV;*.CVS", to which all these append.
class TVecDatosSubtipo : public VectorP<TDatosSubtipo> {
public:
    TVecDatosSubtipo() : VectorP(10, 10, true) {}

    void AnyadeF(ESubtipoArchivo subtype, DString& filter, bool onlyMpvf = false);  // unknown: nothing
    void AddPlugIn(const char* name, const char* extension, const char* folder, DString& filter);
    // An entry for all that stand there, if there are at least two, in front of them.
    void AnyadeTodosAlPrincipio(const char* description, DString& filter, const char* folder = nullptr);
    void PonTipoConocido(ETipoArchivo type);  // in entries without one

    // -1: there is none.
    int Busca(ESubtipoArchivo subtype) const;
    int Busca_Por_Extension(const TStringNomFitx& name, ETipoArchivo type = TA_None) const;
    ESubtipoArchivo BuscaSubtipo_Por_Extension(const TStringNomFitx& name, ETipoArchivo type = TA_None) const;
};

// What a file dialog of one kind needs.
struct DialogFormats {
    DString filtro;
    TVecDatosSubtipo lista;
    DString extension;  // the default one, without the dot
    DString carpeta;    // where it opens; may be several, joined by ";"
    int indice = 0;     // of the entry that it opens with, from 1; 0: any
};

// False: there is no such kind. `saving` leaves out formats that can't be written. `proposed` is the name
// that the user will be shown.
bool Obten_Strings_Tipo(ETipoArchivo type, bool saving, const TStringNomFitx& proposed, DialogFormats& f);
void Anyade_Filtros_Track(TVecDatosSubtipo& list, DString& filter, bool saving, bool withAll);
void Anyade_Filtros_Dem(TVecDatosSubtipo& list, DString& filter, bool saving);

// Folders that dialogs open in: the user's last one of each kind, before the kind's own one; where there is
// neither, the main one.
void Set_Dir_Usuario(ETipoArchivo type, const char* folder);
void Ini_Nom_Archivos(const char* folder);
void datos_dlg_archivos_DeleteGlobals();

// The element that reads a file of that name: by its extension, and by `hint` (an element's kind) or `type`
// (a dialog's) for extensions that several could read. `withoutDisk`: doesn't look whether it is a folder.
TTipoObjetoGPS TipoExtension(const TStringNomFitx& name, TTipoObjetoGPS hint = OBJ_None,
                             ETipoArchivo type = TA_None, bool withoutDisk = false);
bool EsExtension_Track(const TStringNomFitx& name, const char* extension);  // in capitals
bool EsExtension_Waypoints(const TStringNomFitx& name, const char* extension);

// The formats that plug-ins bring, told by their host, which fills this in at start.
struct PlugInFormatHooks {
    // `narrow`: only what can be written; of maps, only images.
    using Lista = std::function<void(TVecDatosSubtipo&, DString& filter, bool narrow)>;
    using Is = std::function<bool(const TStringNomFitx&)>;

    // They call AddPlugIn for each format of that kind.
    Lista GetListaFormatosTrack = None, GetListaFormatosWpts = None, GetListaFormatosRaster = None,
          GetListaFormatosDEM = None, GetListaFormatosMapas = None, GetListaFormatosMapasVectImport = None;
    // A plug-in reads the file as that kind.
    Is EsFicheroTrack = Nobody, EsFicheroWpts = Nobody, EsFicheroMapa = Nobody, EsFicheroVectImport = Nobody,
       EsFicheroVectFast = Nobody, EsFicheroDEMf = Nobody, EsFicheroDEMp = Nobody;

private:
    static void None(TVecDatosSubtipo&, DString&, bool) {}
    static bool Nobody(const TStringNomFitx&) { return false; }
};
extern PlugInFormatHooks PlugInFormats;
