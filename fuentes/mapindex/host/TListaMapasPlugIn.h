#pragma once
#include <atomic>
#include <functional>
#include <memory>
#include <shared_mutex>
#include <vector>

#include "elements/TElementoGPS.h"
#include "plugins/Include_DLL_PlugInMapas.h"

class TFormatMapaPlugIn;
class TVecDatosSubtipo;
class TVolGPS;
struct TAdvancedDatosDibPlugIn;
struct TDibujoVectorial;
struct TRectIGd;

// The loaded plug-ins: which one serves a file, and every request to it.
//
// A file is known by its extension alone, and the first plug-in that declares it serves it. Requests may come
// from any thread, also while Init2 still loads. Init1 and Cierra unload: nothing of a plug-in may be open
// then. A request that fails answers false with the plug-in's reason, or the host's; none lets an exception
// through.
class TListaMapasPlugIn : public TElementoGPS {
public:
    TListaMapasPlugIn();
    ~TListaMapasPlugIn() override;

    // ---- Loading (TListaMapasPlugIn.cpp) ----
    void Init1(const char* user, const char* password, DString& error);  // main thread; loads nothing yet
    void Init2(DString& error, TMonitorProc* monitor);  // all of the plug-in folder; a line for each failure
    void Init(const char* user, const char* password, DString& error);
    int Registra_DLL(const TStringNomFitx& path, DString& error);  // -> its index, or -1
    // -> files seen
    int Lee_PlugIns_Dir(const TStringNomFitx& pattern, DString& error, TMonitorProc* monitor);
    void WaintUntillAllLoaded(TMonitorProc* monitor) const;
    void Cierra();

    TFormatMapaPlugIn* PlugIn(int index) const;  // null: there is none
    int BuscaPlugInNombre(const char* fileName) const;
    bool Invoke(const char* fileName, const char* entryPoint, void* argument) const;
    void SetMainCallBack(TMainCallbackPlugIn callback, void* context) const;
    void ReLogin(const char* user, const char* password);
    bool PngOk() const { return true; }  // the program reads it itself
    DString Descripcion() const;

    void Nom__Elemento(DString& text) override { text = "PlugIns"; }
    TDibIG* GetIcon(int& icon, TStringNomFitx& file) override;
    bool TieneHijos() const override { return PlugIn(0) != nullptr; }
    int ObtenHijos_Adv(VectorP<TElementoGPS>& children, TObtenHijosParams*) override;
    bool Busca_Elemento_GPS(const TElementoGPS& element) const override;

    // ---- File types (FileKinds.cpp) ----
    int Serving(int kind, const TStringNomFitx& file, bool writing = false) const;  // PLUGIN_TYPE_; -1: none
    bool EsFicheroRaster(const TStringNomFitx& file, bool writing) const;
    bool EsFicheroMapa(const TStringNomFitx& file) const {
        return Serving(PLUGIN_TYPE_CalibratedMap, file) >= 0;
    }
    bool EsFicheroDEMf(const TStringNomFitx& file) const { return Serving(PLUGIN_TYPE_Elevation, file) >= 0; }
    bool EsFicheroDEMp(const TStringNomFitx& file) const {
        return Serving(PLUGIN_TYPE_RemoteElevation, file) >= 0;
    }
    bool EsFicheroTrack(const TStringNomFitx& file, bool writing) const {
        return Serving(PLUGIN_TYPE_Track, file, writing) >= 0;
    }
    bool EsFicheroWpts(const TStringNomFitx& file) const { return Serving(PLUGIN_TYPE_Waypoints, file) >= 0; }
    bool EsFicheroVectImport(const TStringNomFitx& file) const {
        return Serving(PLUGIN_TYPE_VectorMap, file) >= 0;
    }
    bool EsFicheroVectFast(const TStringNomFitx& file) const {
        return Serving(PLUGIN_TYPE_FastVectorMap, file) >= 0;
    }
    // These append to the formats and the filter of a file dialog.
    void GetListaFormatosRaster(TVecDatosSubtipo& formats, DString& filter, bool writing) const;
    void GetListaFormatosMapas(TVecDatosSubtipo& formats, DString& filter, bool onlyImages) const;
    void GetListaFormatosDEM(TVecDatosSubtipo& formats, DString& filter) const;
    void GetListaFormatosTrack(TVecDatosSubtipo& formats, DString& filter, bool writing) const;
    void GetListaFormatosWpts(TVecDatosSubtipo& formats, DString& filter, bool writing) const;
    void GetListaFormatosMapasVectImport(TVecDatosSubtipo& formats, DString& filter) const;
    void GetListaProtocolos(VectorS<DString>& protocols) const;  // "name|identifier"
    TFormatMapaPlugIn* GetPlugInComm(const char* protocol) const;

    // ---- Rasters (RasterRequests.cpp) ----
    bool AbreRaster(const TStringNomFitx& file, TDatosDibPlugIn& map, TAdvancedDatosDibPlugIn& wishes,
                    DString& error, const char* options, TMonitorProc* monitor);
    // Into `target`, at that size; the rest of the request and its outcome are in `params`.
    bool AbreZona(TDatosDibPlugIn& map, const TRectIG& zone, int width, int height, TDibIG& target,
                  TParamsSubTDib& params) const;
    void CierraRaster(TDatosDibPlugIn& map) const;
    bool GetCalibracionMapa(const TStringNomFitx& file, DString& calibration, DString& error) const;
    bool PlaceName(TDatosDibPlugIn& map, const TPuntoCoord& point, DString& text) const;  // or the reason
    bool Guarda_Raster(const TDibIG& picture, const TStringNomFitx& file, DString& error,
                       TMonitorProc* monitor) const;
    bool Save_Raster_Create(const TStringNomFitx& file, TDatosSaveDibPlugIn& saving, DString& error) const;
    // In the depth and row order that the plug-in asked for, whichever they have.
    bool Save_Raster_AddLines(TDatosSaveDibPlugIn& saving, const TDibIG& rows, DString& error,
                              TMonitorProc* monitor) const;
    bool Save_Raster_Close(TDatosSaveDibPlugIn& saving, bool failed, DString& error,
                           TMonitorProc* monitor) const;

    std::function<int(int, int command, const char* parameter)> commandHandler;  // for what rasters ask

    // ---- Heights, tracks and waypoints (DataRequests.cpp). `text`: of plug-ins that answer with one ----
    bool Lee_DEMf(const TStringNomFitx& file, DString& header, DString& projection,
                  std::unique_ptr<char[]>& data, DString& error, bool loadData, TMonitorProc* monitor) const;
    bool Lee_Track(const TStringNomFitx& file, DString& text, DString& error,
                   TDataLoaderPlugIn& loader) const;
    bool Lee_Wpts(const TStringNomFitx& file, DString& text, DString& error, TDataLoaderPlugIn& loader) const;
    bool Lee_Datos(const TStringNomFitx& file, DString& error, TDataLoaderPlugIn& loader) const;  // of a map
    bool Guarda_Track(const TVolGPS& track, const TStringNomFitx& file, DString& error, TMonitorProc*) const;
    bool Save_Track_Open(const TStringNomFitx& file, TDataHeaderPlugIn& header, TDataLoaderPlugIn& loader,
                         DString& error) const;
    bool Save_Track_NewPoint(TDataLoaderPlugIn& loader, TDataPointPlugIn& point) const;
    bool Save_Track_Close(TDataLoaderPlugIn& loader) const;

    // ---- Vector maps (VectorRequests.cpp). Those that take no file need the map to be open ----
    bool Vector_Open(const TStringNomFitx& file, TVectorMapPlugIn& map, DString& error) const;
    bool Vector_Read(TVectorMapPlugIn& map, TReadVectorMapPlugIn& receiver, DString& error,
                     TMonitorProc* monitor) const;
    bool Vector_Guarda_Capa(TVectorMapPlugIn& map, TLineAttributesPlugIn& layer, DString& error) const;
    bool Vector_Guarda_Polilinea(TVectorMapPlugIn& map, TLineAttributesPlugIn& element,
                                 std::span<TVectorPointPlugIn> points, DString& error) const;
    bool Vector_Elimina_Polilinea(TVectorMapPlugIn& map, int number, DString& error) const;
    bool Vector_Close(TVectorMapPlugIn& map, DString& error) const;
    // In the file's own coordinates; `top` is the largest y.
    bool Lee_Header_Vectorial(const TStringNomFitx& file, TRectIGd& extent, DString& error,
                              TMonitorProc* monitor) const;
    bool Guarda_Vectorial_Import(const TStringNomFitx& file, const TDibujoVectorial& drawing, DString& error,
                                 TMonitorProc* monitor) const;
    static DString LayerConfiguration(const TStringNomFitx& file);  // for TReadVectorMapPlugIn
    bool Open_F_Vector_Map(const TStringNomFitx& file, TVectorMapFastPlugIn& map, DString& error) const;
    bool ReadCell_F_Vector_Map(TVectorMapFastPlugIn& map, TReadVectorMapPlugIn& receiver,
                               DString& error) const;
    void Close_F_Vector_Map(TVectorMapFastPlugIn& map) const;

    // ---- Joystick and downloads (DeviceRequests.cpp) ----
    bool GetJoystickState(TJoystickPlugIn& state, DString& error);
    bool Descarga_Mapa_PlugIn(const char* fileName, const char* dataSet, TGeoRectPlugInData& area,
                              const char* folder, DString& result, TMonitorProc* monitor, DString& error,
                              DString& secondResult) const;

private:
    std::vector<TFormatMapaPlugIn*> All() const;
    void FillHooks();

    mutable std::shared_mutex mutex_;
    std::vector<std::unique_ptr<TFormatMapaPlugIn>> plugIns_;
    DString user_, password_;
    std::atomic<bool> loading_ = false;
    std::atomic<int> joystick_ = -1;
};

// The program's; it lives as long as any thread may read a map.
extern TListaMapasPlugIn* const ListaMapasPlugIn;
