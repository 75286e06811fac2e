#pragma once
#include "StorageElements/TStorageElementBase.h"

class TDatos_VarnoGPS;

// The computer, as one more place that holds the user's files: its children are the map index, and the data
// folders of tracks, waypoints and routes that the settings name.
class TStorageElementDruvel_VarnoGPS_PC : public TStorageElementBase {
public:
    TStorageElementDruvel_VarnoGPS_PC(TListStorageElements& list, TDatos_VarnoGPS& document);
    // An installation that isn't the running program, by the folder of its settings.
    TStorageElementDruvel_VarnoGPS_PC(TListStorageElements& list, const DevicePath& folder);

    const DevicePath& Folder() const { return folder_; }  // of its settings
    bool GetPathDestino(TTipoObjetoGPS kind, TStringNomFitx& folder) override;
    bool GetPathProgram(TTipoObjetoGPS kind, TStringNomFitx& folder) override;

    void Nom__Elemento(DString& text) override;
    bool CanShowCloseX() const override { return false; }
    int ObtenHijos_Adv(VectorP<TElementoGPS>& children, TObtenHijosParams* p) override;
    TElementoGPS* Busca_Elemento_GPS_nom(const TStringNomFitx& name) override;  // among the open files
    // Only files from the folders of other devices.
    bool Aceptas_Drag(TElementoGPS& e, bool copy) override;
    bool Inserta_Hijo(TElementoGPS& child, TParamsInsertaHijo& p, DString& error) override;

private:
    TDatos_VarnoGPS* document_ = nullptr;
    DevicePath folder_;
};
