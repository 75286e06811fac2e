#pragma once
#include "charts/photos/TFotos.h"

class TDatos_VarnoGPS;

// All photos of the document: the folders that the user opened, then the photos that he opened one by one.
// A photo is open once: a folder that is opened takes over those of its photos that are open already.
class TCjtoFotos : public TElementoGPS {
public:
    explicit TCjtoFotos(TElementoGPS* parent);
    ~TCjtoFotos() override;
    static TCjtoFotos& Of(TDatos_VarnoGPS& document);

    const std::vector<std::unique_ptr<TFotos>>& Folders() const { return folders_; }
    std::vector<TFotos*> Groups() const;          // the folders, then what was opened one by one, if any
    TFotos* GroupOf(const TElementoGPS& e);       // null: neither a photo nor a folder of them
    void Anyade_Suelta(TFoto& photo);             // takes it over
    void TakeNews(TFotos& folder, TFotos& read);  // see there
    void Obten_Modificados(VectorP<TElementoGPS>& changed);  // appends photos
    void Pinta(IDCcoord& dc);
    TFoto* Localiza_Foto(IDCcoord& dc, const TPointIG& pixel);

    void Vacia() override;
    void TeModifique(TeModifiqueParam* p = nullptr) override { loose_.TeModifique(p); }
    int Numero() const override { return int(folders_.size()) + loose_.Numero(); }
    TElementoGPS* ElemN(int i) override;
    bool TieneHijos() const override { return Numero() > 0; }
    int ObtenHijos_Adv(VectorP<TElementoGPS>& children, TObtenHijosParams*) override;
    bool Aceptas_Drag(TElementoGPS& e, bool) override { return e.Tipo() == OBJ_PhotoFolder; }
    // a folder or a photo
    bool Inserta_Hijo(TElementoGPS& child, TParamsInsertaHijo& p, DString& error) override;
    bool Saca_Hijo(TElementoGPS& child) override;  // wherever it lies below
    bool Busca_Elemento_GPS(const TElementoGPS& e) const override;
    TElementoGPS* Busca_Elemento_GPS_nom(const TStringNomFitx& name) override;
    bool Incre_Extremos(TRectCoord& area) override;
    void Cambia_Datums_Todo(int from, int to) override;
    size_t MemoriaUsada() override;
    TDibIG* GetIcon(int& index, TStringNomFitx&) override;
    bool Visible_Modificable() override { return true; }
    int SetMenuPopup(TVectorComandas& menu, EFlagsContextMenuElemGPS, int) override;

private:
    std::vector<TFotos*> AllFolders() const;  // `loose_` last
    void KeepOpenPhotos(TFotos& opened);

    std::vector<std::unique_ptr<TFotos>> folders_;
    TFotos loose_;  // the parent of its photos is this
};
