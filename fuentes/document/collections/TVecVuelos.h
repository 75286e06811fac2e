#pragma once
#include <memory>

#include "document/collections/TCjtoVuelos.h"

class TManagerFilesMain;

// The open tracks. A "moving-map track" is one that is being recorded (`en_vivo`).
class TVecVuelos : public TCjtoVuelos {
public:
    explicit TVecVuelos(TElementoGPS* parent);
    ~TVecVuelos() override;

    const std::unique_ptr<TManagerFilesMain> folder;  // not shown in the tree

    TVolGPS* TrackMasAntiguo();  // of those with points and a date; null: none
    TVolGPS* PrimerTrackVisible();
    int Numero_Visibles() const;
    int NumeroNoMovingMap() const;
    void VaciaMovingMap();  // deletes the moving-map tracks

    bool Retorna_Val_Campo_Global2(TEnumCampo field, TValCampo& value, TParamsRetValCampo& p) override;
    int ObtenHijos_Adv(VectorP<TElementoGPS>& children, TObtenHijosParams* p) override;
    TDibIG* GetIcon(int& index, TStringNomFitx& file) override;
    void Obten_Campos_Props(TCampos& fields) override;
    bool Desplaza_Orden_hijo(TElementoGPS* child, int step) override;  // not while they are sorted
    bool Busca_Elemento_GPS(const TElementoGPS& e) const override;
    bool Aceptas_Drag(TElementoGPS& e, bool copy) override;
    bool Inserta_Hijo(TElementoGPS& child, TParamsInsertaHijo& p, DString& error) override;
    TTipoObjetoGPS Tipo_Obj_Hijo() const override { return OBJ_Track; }
    int SetMenuPopup(TVectorComandas& menu, EFlagsContextMenuElemGPS flags, int index) override;
    bool SetMenuRaro(TVectorComandas& menu, const DString& title, const DString& options,
                     bool submenu) const override;
    void SortBy(TEnumCampo field, int direction, const TPuntoCoord* centre) override;  // as they are listed
    TEnumCampo SortedBy() const { return sortField_; }

private:
    TEnumCampo sortField_;
    int sortDirection_ = 0;
};
