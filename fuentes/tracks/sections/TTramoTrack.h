#pragma once
#include <optional>

#include "base/TTemps.h"
#include "elements/TElementoGPS.h"
#include "geo/positions/TPuntoCoord.h"

class TBaliza;
class TVolGPS;
struct TDatosTramoTrack;

enum ETipoTramo : unsigned {
    SECTION_Thermal = 0,
    SECTION_Glide = 1,
    SECTION_User = 200,
    SECTION_DistanceLeg = 201,
    SECTION_TimeLeg = 202,
};

// The figures of a stretch of a track, from its first point to its last. Metres, m/s and seconds.
struct SectionFigures {
    TPuntoCoord start, end;  // with their altitudes
    double duration = 0, length = 0, straight_distance = 0, altitude_difference = 0;
    double mean_speed = 0, vertical_speed = 0;
    double glide_ratio = 0;  // over the straight distance; 0 unless it goes down
};

// A stretch of consecutive points of a track, shown as its child.
//
// The track owns its sections and makes them anew when its points change; the figures are computed when they
// are asked for. An automatic section is read-only.
class TTramoTrack : public TElementoGPS {
public:
    TTramoTrack(TVolGPS* track, ETipoTramo kind);

    ETipoTramo kind;
    TVolGPS* track;
    int first = -1, last = -1;  // points. Automatic legs share their ends, the user's sections don't
    int number = 0;
    double right_share = 0, left_share = 0;  // of a thermal's time, spent turning that way
    double remainder = 0;                    // of a leg: what it has beyond its size

    SectionFigures Figures() const;
    TDatosTramoTrack* Datos() const;  // of its first point; may be null
    TDatosTramoTrack* MakeDatos();    // the same, but null only where the track is one section
    TTempsUTC Hora_Inicio() const;    // empty without that point
    TTempsUTC Hora_Final() const;
    int Temps_Interior(const TTempsUTC& t) const;  // -1 before, 0 within, 1 after
    void Exporta_a_WPT(TBaliza& waypoint) const;   // puts it at the start
    virtual void Pinta(IDCcoord&) {}               // marks of its own

    void Pinta_Elemento(IDCcoord& dc, TParamsSubTDib* sub, TTElementoGPS_Sels* sels) override;
    TContenedor* GetContenedor(int = -1) override;
    TContenedor* CreateContenedor(TElementoGPS* = nullptr) override;
    bool Retorna_Val_Campo_Global2(TEnumCampo field, TValCampo& value, TParamsRetValCampo& p) override;
    bool Retorna_Descripcion_Listas(DString& text) override;
    bool Pinta_Descripcion_Listas(IDC& dc, const TRectIG& r) override;
    bool Incre_Extremos(TRectCoord& r) override;
    int ObtenHijos_Adv(VectorP<TElementoGPS>& children, TObtenHijosParams* p) override;
    bool TieneHijos() const override;
    bool Aceptas_Drag(TElementoGPS& e, bool) override;
    bool Inserta_Hijo(TElementoGPS& child, TParamsInsertaHijo& p, DString& error) override;
    bool Saca_Hijo(TElementoGPS& child) override;
    double GetHeightOnTreeView() override;

protected:
    void SetRange(int first, int last);
    // Distance, height and, with `hypotenuse`, the glide between its ends, in the 3D view.
    void Dibuja_Triangulo(IDCcoord& dc, const TColorIG& line, const TColorIG& text, bool hypotenuse);

private:
    struct Walked {  // what takes a walk over its points
        float max_vario = 0, min_vario = 0;
        double ascent = 0, descent = 0;
    };
    const Walked& Walk() const;
    std::optional<double> Number(TEnumCampo field) const;
    bool StyleField(TEnumCampo field, TValCampo& value, TParamsRetValCampo& p);

    mutable std::optional<Walked> walked_;
};
