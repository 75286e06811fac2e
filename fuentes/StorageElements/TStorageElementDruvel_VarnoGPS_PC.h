#pragma once
#include <array>

#include "document/folders/TManagerFilesMain.h"

class TDatos_VarnoGPS;
class TIndiceMapas;

// The computer, as one more place that holds the user's files: its children are the map index, and the data
// folders of tracks, waypoints and routes that the settings name.
//
// TODO(StorageElements): derive it from TStorageElementBase, which then owns the folders; add the identity
// file and GetPathProgram.
class TStorageElementDruvel_VarnoGPS_PC : public TElementoGPS {
public:
    TStorageElementDruvel_VarnoGPS_PC(TElementoGPS* parent, TDatos_VarnoGPS& document);
    ~TStorageElementDruvel_VarnoGPS_PC() override;

    void ClearScan();
    bool GetPathDestino(TTipoObjetoGPS kind, TStringNomFitx& folder) const;  // where such files are copied to

    void Nom__Elemento(DString& text) override;
    int ObtenHijos_Adv(VectorP<TElementoGPS>& children, TObtenHijosParams* p) override;
    void Cambia_Datums_Todo(int from, int to) override;
    bool TieneHijos() const override { return true; }
    TDibIG* GetIcon(int& index, TStringNomFitx& file) override;
    bool Busca_Elemento_GPS(const TElementoGPS& e) const override;
    TElementoGPS* Busca_Elemento_GPS_nom(const TStringNomFitx& name) override;  // among the open files
    bool Aceptas_Drag(TElementoGPS&, bool copy) override { return copy; }
    bool Inserta_Hijo(TElementoGPS& child, TParamsInsertaHijo& p, DString& error) override;

private:
    TDatos_VarnoGPS& document_;
    std::unique_ptr<TIndiceMapas> mapIndex_;
    std::array<std::unique_ptr<TManagerFilesMain>, 3> folders_;
};
