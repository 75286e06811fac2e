#pragma once
#include "document/folders/TManagerFiles.h"

// The root of a data folder: says what its tree lists, and how the nodes behave. Its owner gives it its
// `nombre` and `nom_mostrado`; it is a folder list unless told otherwise.
class TManagerFilesMain : public TManagerFiles {
public:
    TManagerFilesMain(TElementoGPS* owner, TTipoObjetoGPS kind);
    ~TManagerFilesMain() override;

    TTipoObjetoGPS tipo_raiz;                   // OBJ_None: any file
    TTipoObjetoGPS tipo_secundario = OBJ_None;  // listed too; OBJ_FixSpeedcam: only such files are
    bool withRoutes =
        false;  // of tracks: routes are listed too, but for those that the folders of routes list
    DString opciones_carga;    // with which its files are opened: "/mayrun" if they are the user's own
    bool con_casillas = true;  // files have a tick
    bool sin_menus = false;
    bool acepta_soltar = true;
    bool sin_borrar = false;  // files can't be deleted from here
    bool solo_geocaches = false;

    void ReadXM_friends(TItemXML& shared);  // lists its "File" items in place of a folder

    virtual bool SetMenuPopup2(TVectorComandas& menu, EFlagsContextMenuElemGPS flags, int index,
                               TManagerFiles& node);
    // The whole of an entry's own element, the caller's; null: a copy of that one will do.
    virtual TElementoGPS* DownloadElem(TElementoGPS*, bool& /*cancelled*/) { return nullptr; }
    virtual bool ValidateFile(const TStringNomFitx&) { return true; }  // it is listed

    bool Busca_Elemento_GPS(const TElementoGPS& e) const override;  // by hash

private:
    friend class TManagerFiles;
    friend class FolderScan;
    struct Shared;
    void FolderChanged(const std::string& folder);
    const std::unique_ptr<Shared> shared_;
};

// The routes' folder offers a new route.
class TManagerFilesRtes : public TManagerFilesMain {
public:
    explicit TManagerFilesRtes(TElementoGPS* owner) : TManagerFilesMain(owner, OBJ_Route) {}
    bool SetMenuPopup2(TVectorComandas& menu, EFlagsContextMenuElemGPS flags, int, TManagerFiles&) override;
};

// The waypoints' folder offers a new file, and can list only those with geocaches.
class TManagerFilesWpts : public TManagerFilesMain {
public:
    explicit TManagerFilesWpts(TElementoGPS* owner) : TManagerFilesMain(owner, OBJ_WaypointFile) {}
    bool SetMenuPopup2(TVectorComandas& menu, EFlagsContextMenuElemGPS flags, int, TManagerFiles&) override;
    bool ValidateFile(const TStringNomFitx& file) override;
};
