#pragma once
#include <vector>

#include "elements/TElementoGPS.h"
#include "mapindex/host/EntryPoints.h"

// A kind of file, or a device protocol, that a plug-in serves.
struct TTipotFitxPlugIn {
    int kind;  // PLUGIN_TYPE_
    DString description, extension;
    bool writable;
};

// One loaded plug-in; `nombre` is its path. Nothing in it changes between Init_DLL and Cierra, so any thread
// may use it.
class TFormatMapaPlugIn : public TElementoGPS {
public:
    static constexpr int kIcon = 35;

    explicit TFormatMapaPlugIn(TElementoGPS* parent) : TElementoGPS(OBJ_None, parent) {}
    ~TFormatMapaPlugIn() override { Cierra(); }

    bool Init_DLL(const TStringNomFitx& path, const char* user, const char* password, DString& error);
    bool Login(const char* user, const char* password, DString& error) const;
    void Cierra();

    bool Serves(int kind, const char* extension, bool writing) const;
    DString InItsCodepage(const CDString& text) const;

    void Nom__Elemento(DString& text) override { text = nombre.nom_fitx_ext(); }
    TDibIG* GetIcon(int& icon, TStringNomFitx& file) override;

    // ---- Devices (DeviceRequests.cpp). False, without a text, when it lacks the entry point ----
    bool VarnoPlugIn_GPS_Open(const char* protocol, TGPSPlugIn& gps, DString& error) const;
    void VarnoPlugIn_GPS_Close(TGPSPlugIn& gps) const;
    bool VarnoPlugIn_GPS_GetVersion(TGPSPlugIn& gps, DString& text, DString& error) const;
    bool VarnoPlugIn_GPS_GetTrackList(TGPSPlugIn& gps, TDataLoaderPlugIn& loader, TMonitorProc* monitor,
                                      DString& error) const;
    bool VarnoPlugIn_GPS_Download_Data(TGPSPlugIn& gps, int what, TDataLoaderPlugIn& loader,
                                       TMonitorProc* monitor, DString& error) const;
    bool VarnoPlugIn_GPS_Save_Data_Open(TGPSPlugIn& gps, const char* name, TDataLoaderPlugIn& loader,
                                        DString& error) const;
    bool VarnoPlugIn_GPS_Save_Data_NewPoint(TGPSPlugIn& gps, TDataLoaderPlugIn& loader,
                                            TDataHeaderPlugIn& header, TDataPointPlugIn& point,
                                            DString& error) const;
    bool VarnoPlugIn_GPS_Save_Data_Close(TGPSPlugIn& gps, TDataLoaderPlugIn& loader, DString&) const;
    bool VarnoPlugIn_GPS_Delete_Data(TGPSPlugIn& gps, int what, TDataLoaderPlugIn& loader,
                                     DString& error) const;
    // The plug-in's own answer; 0: an error.
    int VarnoPlugIn_GPS_GetRealTimeData(TGPSPlugIn& gps, DString& nmea, TDataLoaderPlugIn& loader,
                                        DString& error) const;

    EntryPoints entry;
    std::vector<TTipotFitxPlugIn> types;
    DString description;
    int version = 0, ownVersion = 0;
    int codepage = 0;  // of its texts; 0: the program's

private:
    bool Handshake(const char* user, const char* password, DString& error);
    bool ReadTypes(DString& error);

    bool initialised_ = false;
};
