#pragma once
#include <optional>
#include <set>
#include <string>
#include <unordered_map>
#include <unordered_set>

#include "charts/photos/TFoto.h"
#include "geo/index/BoxIndex.h"

// A folder of photos: its JPEG files and, when the settings say so, its sub-folders. Its name is its path.
//
// It isn't saved as such; its photos are. A worker may read one that isn't in the tree yet.
class TFotos : public TElementoGPS {
public:
    explicit TFotos(TElementoGPS* parent = nullptr);
    ~TFotos() override;

    const std::vector<std::unique_ptr<TFoto>>& Photos() const { return photos_; }
    void Add(std::unique_ptr<TFoto> photo);                  // its parent stays as it is
    void Obten_Modificados(VectorP<TElementoGPS>& changed);  // appends photos, also of sub-folders

    // Of sub-folders, too.
    using PhotosByPath = std::unordered_map<std::string, TFoto*>;
    void ListPhotos(PhotosByPath& photos) const;
    bool HasPhotos() const;
    // The open photos take the place of those that were read anew from the same files.
    void TakeOver(const PhotosByPath& open, TElementoGPS& owner);

    // `read` is the same folder, read anew: what is new or was changed there comes in, and what has gone from
    // there goes. What isn't saved yet stays as it is.
    void TakeNews(TFotos& read);

    // The photos and sub-folders that the user has removed from the open data, as "morning/blurred.jpg". They
    // stay away as long as the folder is open, also when it is read again.
    std::vector<std::string> Removed() const;
    void Remove(const std::vector<std::string>& names);

    // Reads the files that are new, on all cores, and drops the photos whose file has gone. The others stay
    // as they are, also after a cancel. Those that can't be read stay in the list, and are told in one
    // warning.
    bool RefreshEx(TMonitorProc* monitor, DString& error, bool& changed);

    // ---- On the map (PhotoPainting.cpp)
    void Pinta(IDCcoord& dc);
    TFoto* Localiza_Foto(IDCcoord& dc, const TPointIG& pixel);  // the one on top, as they were last painted
    void Pinta_Elemento(IDCcoord& dc, TParamsSubTDib*, TTElementoGPS_Sels* sels) override;

    // ---- As an element
    bool Lee(const TStringNomFitx& folder, DString& error, TMonitorProc* monitor = nullptr) override;
    bool Refresh() override;
    bool GravateComo(const TStringNomFitx&, DString& error, TMonitorProc*, const char*) override;
    void Vacia() override;
    bool Clonate(TParamsClonate& p) const override;  // without its sub-folders
    void TeModifique(TeModifiqueParam* p = nullptr) override;
    bool Modificado() const override;
    TElementoGPS* GetPersistentElem() const override { return const_cast<TFotos*>(this); }
    void Lista_Todos_Archivos(VectorS<TStringNomFitx>& files, VectorS<TStringNomFitx>& attached) override;

    int Numero() const override { return int(photos_.size() + folders_.size()); }  // the photos first
    TElementoGPS* ElemN(int i) override;
    int Indice_Subobjeto(const TElementoGPS* e) const override;  // of a photo
    bool TieneHijos() const override { return Numero() > 0; }
    int ObtenHijos_Adv(VectorP<TElementoGPS>& children, TObtenHijosParams*) override;
    bool Busca_Elemento_GPS(const TElementoGPS& e) const override;
    TElementoGPS* Busca_Elemento_GPS_nom(const TStringNomFitx& name) override;  // a photo or a sub-folder
    bool Saca_Hijo(TElementoGPS& child) override;                               // wherever it lies below
    // Only a photo of this folder that was taken out.
    bool Inserta_Hijo(TElementoGPS& child, TParamsInsertaHijo& p, DString& error) override;
    bool Incre_Extremos(TRectCoord& area) override;
    void Cambia_Datums_Todo(int from, int to) override;
    size_t MemoriaUsada() override;

    TDibIG* GetIcon(int& index, TStringNomFitx&) override;
    bool CanShowCloseX() const override { return padre && padre->Tipo() == OBJ_PhotoSet; }
    bool Visible_Modificable() override { return true; }
    int Dragable(int, int) override;
    bool Aceptas_Drag(TElementoGPS& e, bool drop) override { return drop && e.Tipo() == OBJ_Track; }
    void Obten_Campos_Props(TCampos&) override {}
    int SetMenuPopup(TVectorComandas& menu, EFlagsContextMenuElemGPS flags, int) override;

private:
    struct Shown {
        TFoto* photo;
        TPointIG centre;
    };
    bool Scan(TMonitorProc* monitor, std::vector<DString>& failures);  // true: something has changed
    bool LeadsBackUp(const TStringNomFitx& folder) const;
    void Changed() { index_.reset(), painted_.clear(); }
    std::vector<Shown> InSight(IDCcoord& dc);

    std::vector<std::unique_ptr<TFoto>> photos_;
    std::vector<std::unique_ptr<TFotos>> folders_;
    std::unordered_set<const TElementoGPS*> members_;  // the photos
    std::set<std::string> removed_;                    // their names, and those of sub-folders
    std::optional<BoxIndex> index_;                    // of their places; made when it is needed
    std::vector<TFoto*> painted_;                      // the lowest first
};
