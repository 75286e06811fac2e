#pragma once
#include "base/TMonitorProc.h"
#include "base/TStringNomFitx.h"
#include "geo/positions/TRectCoord.h"
#include "net/TInternetZKV.h"
#include "online/elevation/SrtmZones.h"
#include "settings/HostSettings.h"

// Fetches an elevation model for an area into the user's first folder of maps.
//
// The main thread asks MayBegin. A worker runs Descarga, which asks nothing and reports to `monitor`; after a
// cancel it has no error text or says so. The main thread then calls AskWhereToKeep.
class TDescargadorMapas {
public:
    virtual ~TDescargadorMapas() = default;

    TRectCoord area;
    TMonitorProc monitor;
    TStringNomFitx result;  // the file that it has made

    virtual bool MayBegin() const { return true; }  // the user lets a file of his go, if there is one
    virtual bool Descarga(DString& error) = 0;
    virtual void AskWhereToKeep() = 0;

    virtual DString Titulo() const = 0;
    virtual DString TextoInicial() const = 0;
    virtual DString GetURLs() const { return {}; }  // the source that is shown to the user
    virtual bool Rect_Disponible(const TRectCoord& wanted) const { return wanted.filled; }

protected:
    bool FetchText(const DString& address, DString& text, DString& error);
    // from the maker's server
    bool FetchIndex(const DString& request, VectorS<DString>& lines, DString& error);
    static TStringNomFitx InMapsFolder(const DString& name);
    void MoveResultTo(const TStringNomFitx& chosen);

    TInternetZKV client_;
};

// One SRTM tile: the one that holds the middle of the area.
class TDescargador_Dem_HGT : public TDescargadorMapas {
public:
    bool MayBegin() const override;
    bool Descarga(DString& error) override;
    void AskWhereToKeep() override;
    DString Titulo() const override;
    DString TextoInicial() const override;
    DString GetURLs() const override;
    bool Rect_Disponible(const TRectCoord& wanted) const override { return Busca_Zona_Rect(wanted); }

    static DString TileName(double longitude, double latitude);  // "N42E002.hgt.zip"

protected:
    struct Collection {
        std::span<const TZonaHGT> zones;
        HostSetting store;
        const char* indexFile;  // names the store when the setting doesn't
        int command;
    };
    explicit TDescargador_Dem_HGT(const Collection& collection) : collection_(collection) {}

private:
    const TZonaHGT* Busca_Zona_Rect(const TRectCoord& wanted) const;
    bool FindStore(DString& store, DString& error);
    DString Tile() const;
    bool DesenzipaF(const TStringNomFitx& zip, DString& error);

    const Collection collection_;
};

struct TDescargador_Dem_HGT100 : TDescargador_Dem_HGT {  // 3 arc seconds
    TDescargador_Dem_HGT100();
};

struct TDescargador_Dem_HGT30 : TDescargador_Dem_HGT {  // 1 arc second
    TDescargador_Dem_HGT30();
};

// DTED level 0: orders an extract from the service that the maker's index file names, and waits for it.
class TDescargador_Dem_Nima : public TDescargadorMapas {
public:
    bool Descarga(DString& error) override;
    void AskWhereToKeep() override;
    DString Titulo() const override;
    DString TextoInicial() const override;

private:
    bool Obten_URL_Server(DString& service, DString& message, DString& error);
    bool Descarga_NIMA(const DString& service, TStringNomFitx& zip, DString& error);
    bool WaitUntilReady(const DString& service, DString& page, DString& error);
    DString Order() const;
    bool DesenzipaF(const TStringNomFitx& zip, DString& error);
};
