#pragma once
#include <functional>

#include "drawing/TFontIG.h"
#include "elements/TElementoGPS_Singleton.h"
#include "elements/lifetime/ElementLinks.h"
#include "geo/positions/TPuntoCoordE.h"
#include "geo/projections/TProyeccion.h"

// One position, shown by panels as an element with fields: in the coordinate system, datum and format of
// degrees that the user chose, which he may change for this view. What he types goes back into the position.
//
// Each field of a window has one, shown for each position in turn (StandIns). It loses its position with the
// element that owns it; then it has no fields.
class TCoordsManager : public TElementoGPS_Singleton {
public:
    // parent: owns the position, may be null. The position must stay where it is as long as its owner does.
    static TCoordsManager* GetGlobalCoordsManager(TPuntoCoord& point, TElementoGPS* parent, bool editable,
                                                  bool withAltitude);

    void SetCoords(TPuntoCoord& point, bool editable, bool withAltitude);
    static DString StrTipoGrados(int mode);  // 0 to 3, as in TPuntoGrados.h
    static DString StrNorteSur(int north);

    // The address of a position within so many metres, its parts joined by ", "; false: none. Filled by the
    // search for addresses.
    static inline std::function<bool(const TPuntoCoord&, float metres, DString& address)> Direccion;

    // Metres, below -999 where the ground isn't known. Filled by the elevation models.
    static inline std::function<float(const TPuntoCoord&)> Altura_Suelo;
    // After the position was typed or pasted: a waypoint gets the ground's altitude there, as when it is
    // dragged.
    static void HasMoved(TElementoGPS& owner, TPuntoCoord place);

    void Obten_Campos_Props(TCampos& fields) override;
    bool Retorna_Val_Campo_Global2(TEnumCampo field, TValCampo& val, TParamsRetValCampo& p) override;
    bool Modifica_Campo_Global2(TEnumCampo field, TValCampo& val, DString& error) override;
    bool Campo_Global_Editable(TEnumCampo field) const override;
    bool Get_Lista_Campo(IDCcoord* idc, TEnumCampo field, VectorP<TValCampo>& values) override;
    TEnumTipoMagnitudes Magnitud_Campo(TEnumCampo field) const override;
    bool PintaPropiedad(IDC& idc, const TRectIG& r, TColorIG& background, TColorIG& ink, TEnumCampo field,
                        TValCampo* val, bool withText) override;
    bool HayPintaPropiedad(TEnumCampo field) override;
    bool Incre_Extremos(TRectCoord& r) override;
    bool PropsGotoParentOk() override { return GetPadre(); }
    TElementoGPS* GetPadre() override;
    int PuedeEmpilarPropUndo(TEnumCampo field) override;
    void TeModifique(TeModifiqueParam*) override;  // the position was changed by others

private:
    TCoordsManager();
    TPuntoCoord* Point();  // null when its owner is gone
    void RecalculaZona();
    void Actu_Datum_Por_Proy();
    void Calc_puntproy();
    bool Lee_puntproy();
    void Calcula_CoordD();
    void AntiCalcula_CoordD();
    bool ChangeDegrees(bool latitude, const TValCampo& val, DString& error);
    void SetMetres(TValCampo& val, double metres, const DString& written) const;

    // Main members in the order of the way from the stored position to what is shown.
    TPuntoCoord* point_ = nullptr;
    ElementNumber owner_ = 0;
    TPuntoCoord datumPoint_;  // a copy on `datum_`
    TPuntoProyZona projected_;
    bool projectedOk_ = false;
    DString zone_;
    TProyeccion projection_;
    int datum_display_ = 0;  // chosen; `datum_` may be another that the projection asks for
    int datum_ = 0;
    int settingDatum_ = -1;  // the setting when the position was first shown
    int degreesMode_ = 0;
    bool editable_ = false, withAltitude_ = false;
    DString x_, y_;  // as typed, shown while they make no position
    TFontIG source_, narrow_;
};
