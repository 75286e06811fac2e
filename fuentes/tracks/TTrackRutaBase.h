#pragma once
#include <array>
#include <memory>

#include "base/TTemps.h"
#include "geo/colours/TColorIG.h"
#include "waypoints/TBalizasBase.h"

class TColorVariableParams;
class TRuta;
struct segmento2D;
struct TDatosBuscarPunto;
struct TDatosPuntoTrack;

// The next waypoint of one category ahead on a line, which the moving map looks for.
struct TWptOverRoute {
    enum State { Due, Found, NoneAhead };
    static constexpr int kNotSearched = -1, kNotOnTrack = -2;

    TBaliza* waypoint = nullptr;  // not owned
    float distance = 0;           // along the line; -1: none
    State state = Due;
    int point = kNotSearched;  // of the track
};
using TWptsOverRoute = std::array<TWptOverRoute, 6>;

// A track or a route: a line that can be measured, played and followed.
//
// Its waypoints cut it into legs; leg i runs from waypoint i to waypoint i + 1. A position is the index of a
// point plus the fraction of the way to the next one. Operations that end in "_2" name a point by its leg and
// its index within that leg (see BuscaTramoPunto). Metres, seconds and radians. Main thread only.
class TTrackRutaBase : public TBalizasBase {
public:
    TTrackRutaBase(TTipoObjetoGPS type, TElementoGPS* parent);
    ~TTrackRutaBase() override;

    TBalizasBase* waypoint_holder = this;  // whose waypoints delimit the legs
    TColorIG color;
    TColorVariableParams* color_scale = nullptr;  // while a field colours it; the view's
    bool route_flag = false;

    // ---- Points, times and distances ----
    virtual int NumeroPuntos() const { return 0; }
    virtual bool PuntoExiste(int) const { return false; }
    // `outside`: times before the start and after the end count, too. -1: none.
    virtual double Posicion_TiempoF(const TTempsUTC&, bool /*outside*/) const { return -1; }
    int Posicion_TiempoI(const TTempsUTC& t, bool outside) const;  // the first point at or after t
    virtual double Posicion_Metros_Tiempo(TTempsUTC&, bool /*outside*/) const { return -1; }
    virtual int Posicion_Distancia(double) const { return -1; }
    virtual bool Track_sin_Fecha() const { return true; }
    virtual TTempsUTC Hora__Salida() const = 0;
    virtual TTempsUTC Hora__Llegada() const = 0;
    virtual TTempsLocal Temps_Punt_Local(int) const { return {}; }
    virtual TTempsUTC Temps_Punt_UTC(int) const { return {}; }
    virtual TTempsUTC Temps_Punt_UTC_2(int, int i) const { return Temps_Punt_UTC(i); }
    virtual double Distancia_Total() const { return 0; }
    virtual double Distancia_Total_Hasta(int) const { return 0; }
    virtual double Distancia_Total_Hasta_2(int, int i) const { return Distancia_Total_Hasta(i); }
    virtual bool BuscaTramoPunto(int, int& /*leg*/, int& /*in_leg*/) const { return false; }
    virtual bool Datos_Por_Tiempo(const TTempsUTC&, TDatosPuntoTrack&) { return false; }
    virtual bool Incre_Extremos_2(TRectCoord& r, int first, int last) = 0;
    virtual void Rew_Previus(TTempsUTC&) {}  // moves a play time to the previous or next place of interest
    virtual void FF_Next(TTempsUTC&) {}
    virtual void RecalculateTodo() {}

    // ---- Fields, texts and pictures ----
    virtual bool Retorna_Extremos_Campo(TEnumCampo, double& /*min*/, double& /*max*/, bool /*international*/,
                                        int /*first*/, int /*last*/) {
        return false;
    }
    virtual bool Retorna_Val_Campo_Punto_2(TEnumCampo, int, int, TValCampo&, TParamsRetValCampo&) {
        return false;
    }
    virtual DString Comentario_Tramo_2(int, int) { return {}; }
    virtual TDibIG* Imagen_Tramo_2(int, int, int& from_waypoint) {
        from_waypoint = 0;
        return nullptr;
    }
    virtual bool TieneDescripciones() const { return true; }
    virtual bool Vuelo_con_Alturas() { return true; }
    virtual const char* GetIconName_2D() const { return nullptr; }
    virtual void GetIconName_3D(TStringNomFitx&) const {}
    virtual bool GetPilotName(DString&) const { return false; }
    virtual bool Generar_Report_HTML(TStringNomFitx& name);  // beside its file; `name` becomes the page's

    // ---- What it is ----
    virtual bool EsTrack() const { return false; }
    virtual bool EsRuta() const { return false; }
    virtual bool EsRutaOnRoad() const { return false; }
    virtual TRuta* GetRutaOnRoad() { return nullptr; }
    virtual bool EsDetallada() const { return EsTrack() || EsRutaOnRoad(); }

    // ---- Following it ----
    virtual double Distancia_entre_wpt(int from, int to) const = 0;
    virtual double Distancia_hasta_wpt(int i) const { return Distancia_entre_wpt(0, i); }
    virtual double Distancia_desde_wpt(int i) const;
    virtual bool RutaPolilinea() const { return true; }  // its legs are followed along their own lines
    virtual bool HayPolilinea_Tras_wpt(int) const { return true; }
    virtual bool Localiza_Punto_Polilinea(int leg, const TPuntoCoord& position,
                                          TDatosBuscarPunto& search) = 0;
    virtual bool Extrapola_Posicion(float /*index*/, float /*distance*/, TPuntoCoord&, float& /*course*/) {
        return false;
    }
    // `here` counts from the start to the mobile, `to_next` and `to_end` from the mobile on. A speed of 0 or
    // less takes the recorded times.
    virtual bool CalculaTiempos_Ruta(int /*leg*/, double /*to_next*/, TDifTemps& /*next*/, TDifTemps& /*end*/,
                                     float /*speed*/, float /*here*/) const {
        return false;
    }
    virtual bool CalculaPendientes_Ruta(int /*leg*/, double /*to_next*/, double /*to_end*/, double /*here*/,
                                        float& /*end*/, float& /*next*/, float& /*ahead*/) const {
        return false;
    }

    // Moves the caller's place on the line (`index`: the leg and the progress in it, -1 before the start;
    // `distance`: from the first waypoint) to a new fix, and answers whether the leg changed.
    //
    // `heading` is the mobile's course (kNoCourse, or kCourseOfLeg for no look ahead), and becomes that of
    // the line. `window`: 0 searches this leg, 1 three, kWindowUpTo + n those before leg n, any other all.
    // `tolerance` is in metres, negative: 10 km. `offset` skips legs.
    static constexpr float kNoCourse = -1, kCourseOfLeg = -2;
    static constexpr int kWindowUpTo = 2000;
    bool Avanza_Posicion(float& index, double& distance, unsigned& fix_time, const TPuntoCoord& position,
                         bool& on_line, TPuntoCoord& nearest, unsigned short projection, int check_last,
                         float& heading, int window, float tolerance, int offset);
    bool Calcula_Bisectriz_UTM(int waypoint, segmento2D& line) const;  // in the waypoint's zone

    TWptsOverRoute* GetWptsOverRoute(bool create);  // null while there are none
    void Reset_WptOverRoute();                      // all are to be looked for again

private:
    class Follower;
    std::unique_ptr<TWptsOverRoute> waypoints_ahead_;
    bool leg_skipped_ = false;  // by the user: the mobile isn't held back on the one before
};
