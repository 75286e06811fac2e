#pragma once
#include <atomic>
#include <memory>
#include <mutex>
#include <vector>

#include "elements/TElementoGPS.h"
#include "geo/positions/TPuntoCoord.h"
#include "tracks/fields/TCategoria.h"

class TItemXML;
class TManagerFilesMain;
class TVolGPSresum;

// A node of a data folder: a branch of the data tree that shows the user's files of one kind. A file's tick
// opens and closes it; large folders are grouped by the dates that their file names begin with.
//
// A folder is scanned when its children are first asked for, on any thread, and again after it has changed.
// Entries that are still there stay the same nodes. Those that are gone leave the tree at once, and are
// deleted later on the main thread. All else belongs to the main thread.
class TManagerFiles : public TElementoGPS {
public:
    enum NodeKind { NODE_File = 0, NODE_FolderList = 1, NODE_Folder = 2, NODE_DateGroup = 3 };

    TManagerFiles(TManagerFilesMain* root, TElementoGPS* parent);
    ~TManagerFiles() override;

    // `nombre` is the path; of a folder list, the folders joined by ";" or ",".
    DString nom_mostrado;
    NodeKind tipo_nodo = NODE_File;
    TTipoObjetoGPS tipo_objeto = OBJ_None;      // what the file holds
    std::unique_ptr<TElementoGPS> elem_propio;  // what an entry of a device stands for
    bool con_elem_propio = false;
    TManagerFilesMain* const raiz;

    void Scan(TMonitorProc* monitor);                                  // unless it is scanned
    void ScanFolder(const char* folders, int, TMonitorProc* monitor);  // these become its children
    void ClearScan();             // stops a running scan, and forgets all
    bool IsForgotten() const;     // the next scan may look into each file
    virtual void DirModificat();  // the folder has changed
    // Appends the children; without `folders`, the files of all below it. Answers the list's size.
    int ObtenHijos_MF(VectorP<TElementoGPS>& children, bool folders, TMonitorProc* monitor);
    void AnyadeItemElem(TElementoGPS& e);  // takes it over
    void Elimina(const TStringNomFitx& name);
    // Of a folder from which the user's filters leave out tracks: how many are listed, and of how many.
    struct Share {
        int listed = 0, all = 0;
    };
    Share Filtered() const;
    TManagerFiles*
    NotCounted();  // the first folder that this leaves out, as it has yet to be scanned, or null
    void CalculaImageIndex();
    virtual bool Is_Objeto(const char*, TTipoObjetoGPS kind) {
        return kind == OBJ_DataFolder || kind == tipo_objeto;
    }
    TElementoGPS* OpenElement() const;  // the one that is open under this file's name, or null
    // The year, month or day (level 0, 1, 2) of a name such as "2015-06-01 Alps"; 0 or less: none.
    static int GetLevelFechaValue(const DString& name, int level, bool top, DString& label);

    bool IsFile() const override { return true; }
    bool CanShowCloseX() const override { return false; }
    bool PermisoBorrarArchivo() override;
    void Nom__Elemento(DString& text) override { text = nom_mostrado; }
    void Vacia() override { ClearScan(); }
    bool Retorna_Val_Campo_Global2(TEnumCampo field, TValCampo& value, TParamsRetValCampo& p) override;
    bool Retorna_Descripcion_Listas(DString& text) override;
    bool Pinta_Descripcion_Listas(IDC& idc, const TRectIG& rect) override;
    bool CanDoObtenHijos_Adv_Delayed() override { return tipo_nodo != NODE_File && !escaneado; }
    int ObtenHijos_Adv(VectorP<TElementoGPS>& children, TObtenHijosParams* p) override;
    bool TieneHijos() const override;
    TDibIG* GetIcon(int& index, TStringNomFitx& file) override;
    void Obten_Campos_Props(TCampos& fields) override;
    void DesvinculaLink(TElementoGPS* e) override;
    bool Visible_Modificable() override;
    void Visible_Modificado() override;
    bool IsLoadChecked() const override { return OpenElement(); }
    bool IsVisible() override { return IsLoadChecked(); }
    bool Load() override;
    bool UnLoad() override;
    bool Busca_Elemento_GPS(const TElementoGPS& e) const override;
    int Dragable(int, int) override { return tipo_nodo == NODE_File; }
    bool Aceptas_Drag(TElementoGPS& e, bool copy) override;
    bool Inserta_Hijo(TElementoGPS& child, TParamsInsertaHijo& p, DString& error) override;
    bool Saca_Hijo(TElementoGPS& child) override;
    TPuntoCoord* CoordPtr(int) override { return &coord_inicio; }
    int SetMenuPopup(TVectorComandas& menu, EFlagsContextMenuElemGPS flags, int index) override;
    double GetHeightOnTreeView() override;

private:
    friend class TManagerFilesMain;
    friend class FolderScan;
    using Nodes = std::vector<std::unique_ptr<TManagerFiles>>;

    std::unique_lock<std::recursive_mutex> Lock() const;
    void MarkUnscanned();
    void MarkChanged(const std::string& folder, std::vector<TManagerFiles*>& marked);
    std::vector<std::string> Folders() const;  // that it lists, without a final "/"
    TManagerFiles& AddEntry(const TStringNomFitx& name, const DString& shown);
    bool LoadOwnElement();
    int FolderIcon();
    std::unique_ptr<TManagerFiles> TakeChild(const std::function<bool(const TManagerFiles&)>& wanted);
    bool IsDescribed() const;
    bool PassesFilters() const;  // of tracks, by their categories; of a date group: one of them does
    bool SummaryFields(TCampos& fields) const;

    TElementoGPS* elem_cargado = nullptr;  // linked with this entry
    int indice_icono = -1;
    bool es_tarjeta = false;  // the folder lies on a device's card

    // Under the root's lock.
    Nodes hijos;
    Nodes reserva;  // the children from before ClearScan, for the next scan to take again
    std::unique_ptr<TVolGPSresum> resumen;
    std::vector<TCategoria> categories_;  // of a track that was read
    TPuntoCoord coord_inicio;
    long long size_ = -1, changed_ = 0;  // of the file when it was looked into
    double hora_escaneo = 0;             // seconds since 1970
    bool fijo = false;                   // its children don't come from a scan
    std::atomic<bool> escaneado = false;
};
