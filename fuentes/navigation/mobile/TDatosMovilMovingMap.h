#pragma once
#include <array>
#include <memory>
#include <optional>

#include "drawing/bitmaps/TDibIGyMask.h"
#include "elements/undo/ContentStates.h"
#include "formats/sentences/TDatosGPSActual.h"
#include "navigation/ElementRef.h"
#include "navigation/LiveModes.h"
#include "navigation/mobile/RecentWay.h"
#include "navigation/mobile/TOdometros.h"
#include "navigation/services/TSunPosition.h"
#include "tracks/TVolGPS.h"
#include "tracks/editing/TPuntVolAVG.h"

class PlayedFigures;
class TAlarmaCampo;
class TCalcVientoDir;
class TControlFlota;
class TDatos_VarnoGPS;
class TDatosExtraCampos;
class TDibIGformat;
class TFriend;
class TGeoCode;
class TListaGeoCodes;
class TObjeto3D;
class TRuta;

// Where a mobile is bound, and how far it has come. Negative values are unknown.
struct MobileNavigation {
    static constexpr float kNoSlope = -10;

    ElementRef<TTrackRutaBase> Ruta_Nav;    // that it follows
    ElementRef<TTrackRutaBase> Itinerario;  // whose waypoints it drives to, one road route after the other
    int Itinerario_Paso = -1;
    bool Itinerario_Terminado = false;
    ElementRef<TBaliza> Wpt_Destino, Wpt_Anterior;  // on a line the target is its own `Pos_Ruta`

    bool joinsAnyLeg = false;                        // else he begins at the first waypoint
    bool resumes = false;                            // he may have passed waypoints since the last fix
    bool awaitsRoads = false;                        // the way there is planned after the first fix
    bool comesNear = false;                          // the next waypoint wasn't left behind at the last fix
    TPuntoCoord placeBefore;                         // at the last fix on the line
    ContentState lineState = 0;                      // of the line, when it was last remembered
    float Indice_Ruta = -1;                          // the leg, and the progress in it
    ElementRef<TBaliza> legStart, legEnd;            // its waypoints, while others come and go
    double Dist_Ruta = -1, Dist_Ruta_Mostrada = -1;  // from the route's start; the second one extrapolated
    double Dist_A_Ruta = -1, Dist_Siguiente = -1, Dist_Destino = -1;
    float Demora = -1;       // the bearing of the target
    float Rumbo_Tramo = -1;  // ... of the route, where the mobile is
    float Pendiente_1 = kNoSlope, Pendiente_2 = kNoSlope, Pendiente_3 = kNoSlope;  // to the end, next, ahead
    TDifTemps Tiempo_Siguiente = -1, Tiempo_Destino = -1;
    TDifTemps Tiempo_Crucero_Siguiente = -1, Tiempo_Crucero_Destino = -1;

    bool turnsBack = false;                 // the route begins behind him, and he still goes away from it
    double wayToEnd = -1, wrongMetres = 0;  // at the last fix; how much it has grown since

    int Cuenta_Fuera_Ruta = 0;  // fixes in a row away from the route, or against it
    TTempsUTC Hora_Fuera_Ruta;  // of the first of them
};

// What the user, or its sender, says about a mobile.
struct MobileProperties {
    DString Alias, Matricula, Email, Flota, Canal, Ultimo_Mensaje;
    TStringNomFitx Nom_Icono, Fichero_Foto;
};

// The ground ahead of an aircraft, and where a straight glide meets it. Distances count from the aircraft.
struct TDatosTransDEM {
    std::unique_ptr<TRuta> route;  // two waypoints, and between them a polyline with the ground's heights
    double step = 100;             // between its points
    float course = -1;
    double position = -1;  // of the mobile along it
    double glideRatio = 100;
    double lowClearance = -1, ground = -1, reach = -1;
    bool valid = false, requested = false;
    bool automatic = false;  // it is cut anew when the course changes
    TPuntoCoord groundPoint;
    TTempsUTC glideTime, cutTime;
};

// The mean place of a receiver that stands still.
struct TStatsPuntoParado {
    void Vacia() { *this = {}; }
    void Anyade(const TPuntoCoord& position, float speed);
    bool GetCoordsParado(TPuntoCoord& mean) const;  // false: too few positions yet

    TPuntoCoord first;
    double lonSum = 0, latSum = 0;  // degrees; longitudes count from the first one
    int count = 0;
};

// Something that moves over the map: the user's receiver, a played track, a unit of a fleet or a friend.
//
// It takes fixes, keeps the last few as its trail, records them, and works out the way to its target. Metres,
// m/s, seconds, and radians clockwise from north. The fleet owns it. Main thread only.
//
// The recording is only appended to, so that a fix costs the same after a day as at the start. Its head, the
// newest position that isn't due to be kept, stays in the mobile, which paints it, and joins the track when
// the recording pauses or ends, or a section does.
class TDatosMovilMovingMap : public TElementoGPS, public MobileNavigation, public MobileProperties {
public:
    enum Snap : int { SNAP_None = 0, SNAP_Route = 1, SNAP_Street = 2, SNAP_Both = 3 };  // on the roads
    static constexpr float kNoDepth = -10;

    TDatosMovilMovingMap(TDatos_VarnoGPS& document, TControlFlota& fleet, int port = PORT_Gps,
                         const char* id = "", TTipoMovingMap kind = MOBILE_Receiver);
    ~TDatosMovilMovingMap() override;

    TDatos_VarnoGPS& Datos;
    TControlFlota& fleet;
    const TTipoMovingMap Tipo_Movil;
    const DString Id_Movil;  // of its sender; empty for the user's own receivers
    int Num_Puerto;
    int number = -1;  // in the fleet

    bool Activo = false, Tiene_Posicion = false, Parado = false;
    bool Fix_Procesado = false;       // the view has done its work for the last fix
    bool Navegacion_Ruteada = false;  // `Ruta_Nav` was computed on the roads, for this navigation
    bool Extrapolado_Timer = false;
    bool Punto_Recibido = false;  // the fleet's newest fix was this one's
    bool Modo_Vuelo = false;      // turns and accelerations are computed

    TDatosGPSActual Ultimo_Fix;
    TVolGPS Trail;
    TTempsUTC Hora_Movimiento;  // when it last moved
    float Velocidad = 0, Rumbo_Real = 0;
    bool knowsCourse = false;            // not before it has moved
    float Rumbo_Proa = -1;               // from a compass
    std::array<float, 3> Radios_Giro{};  // the newest first; positive to the right
    int Sentido_Giro = 0;                // -1: circling to the right, 1: to the left
    float Acel_Longitudinal = 0, Acel_Lateral = 0;
    float Viento_Movil_Dir = 0, Viento_Movil_Vel = 0;
    float Max_Altura = 0, Max_Velocidad = 0, Max_Potencia = 0;
    TOdometros Odometros;
    void SaveTotals();  // these and the maxima, if it is the user's own receiver: they come back together

    TPuntoCoord Pos_Calle;  // on the nearest street; empty off the roads
    float Rumbo_Calle = -1;
    const std::unique_ptr<TGeoCode> Direccion;  // of that place
    float Dist_Proximidad = -1;                 // to the nearest waypoint whose alarm it sets off
    float depth = kNoDepth;                     // of the water below it, by the charts

    // The stops of `Itinerario` after one of them, with the ways there by road once they are worked out.
    std::unique_ptr<TListaGeoCodes> laterStops;
    TBaliza Pos_Ruta;  // where it is on the route, with the name and symbol of the next waypoint
    std::unique_ptr<TBaliza> Wpt_Home, Wpt_Posicion;  // may be null; the second one goes along with it
    TAlarmaCampo* Alarma_Entrenamiento = nullptr;     // the fleet's
    TDatosTransDEM Corte_DEM;

    ElementRef<TVolGPS> Track_Grabacion;   // the document's
    std::unique_ptr<TVolGPS> Track_Extra;  // a stretch that is recorded on its own
    std::unique_ptr<TDatosExtraCampos> Campos_Extra;
    std::unique_ptr<TDibIGformat> Foto;

    TPuntoCoord mousePlace, Fin_Linea_Proa;
    TPointIG Punto_Pantalla, Punto_Elastico;  // where it was last painted; the mouse

    // ---- Fixes (Ingestion.cpp) ----
    void Activate(int port, TVolGPS* track);
    void Desactivate();                                   // saves its recording
    bool Anyade(bool force, const TDatosGPSActual& fix);  // true: it has moved, and is to be painted

    // ---- Where it is (TDatosMovilMovingMap.cpp) ----
    bool EsActivo() const { return Activo; }
    bool EsPrimario() const { return !Id_Movil.strlen(); }
    bool IsOwnReceiver() const { return EsPrimario() && Tipo_Movil == MOBILE_Receiver; }
    bool Posicion_Ok() const { return Tiene_Posicion; }
    bool HasFix() const { return Ultimo_Fix.Valido && Ultimo_Fix.Estado != TDatosGPSActual::kNoData; }
    const TPuntVol& UltimoV() const;  // of the trail; an empty point without one
    // `delayed`: as the setting "Animacion_Retardada" asks. `viewed`: where the camera has just seen it.
    TPuntoCoord Ultimo(bool delayed = true, Snap snap = SNAP_Both, bool viewed = false,
                       bool onGround = false);
    TPuntoCoord CoordParadoMedio();
    bool Datos_Tiempo_Retardado(TDatosPuntoTrack& data);  // false: there is no delay
    float DelayedCourse();
    float Rumbo_Aparente();  // where its icon points
    float Alabeo();
    double TiempoSinPaquete() const;
    float Calcula_Pendiente();
    float Calcula_Velocidad_Media_UltimosSegs(double seconds);
    float TravellingSpeed();                            // of late, stops left out
    void Cancela_Referencias_A(const TElementoGPS* e);  // and to all that lies below it
    bool Uses(const TElementoGPS* e) const;             // it leads there, or is recorded into that

    // ---- Recording (Recording.cpp) ----
    TVolGPS& GetCurrentTrack();  // the recording while it runs, else the trail
    bool Gravar_Track_MovingMap() const;
    bool SetNomTrackAPRS(TStringNomFitx& name);       // false: it is the file of a recording that goes on
    void Configura_Vuelo_Moving_Map(TVolGPS* track);  // null: it records no longer
    void Activa_Ploteo(TVolGPS* track);
    void Activa_Desactiva_Ploteo();  // the recording has just been switched
    // With its head. A failure is told to the fleet, once; the points stay, and are saved the next time.
    // False too for what was changed while it rested.
    bool SaveRecording();
    void SaveRecordingWhenDue();

    TTramoTrack* Cambia_Ploteo();  // begins a section; null without points
    void Eliminando_Tramo(int point);
    void Elimina_Ultimo_Tramo();
    void Incre_Color_Tramo();
    void Incre_Grosor_Tramo();
    void Init_Gravar_Video(const TStringNomFitx& video);
    void Fin_Gravar_Video();
    TBaliza* Crea_PtuRoadbook_Fin();
    std::unique_ptr<TVolGPS> Click_Command_MovingMap_Grabar_Tramo_Extra();  // begins it, or hands it over

    // ---- Navigation (Navigation.cpp) ----
    void Reset_Navegacion();
    void Ini_Navegacion(TBaliza& waypoint);
    void Ini_Navegacion(TTrackRutaBase* line, int waypoint);
    void Ini_Navegacion_Itinerario(TTrackRutaBase* line, int step);
    void Navegacion_Cambia_Baliza(int skip);
    void StayOnLeg();                                  // once waypoints of its line have come or gone
    bool HasSetOutByRoad(const TTrackRutaBase& line);  // from its first waypoint to the second
    bool Calcula_Navegacion(int skip = 0);             // true: the view is to be painted
    bool Navegacion_Activada() const;
    bool Puede_Navegar_Atras() const;
    bool Puede_Navegar_Siguiente() const;
    TPuntoCoord Destino() const;
    TBaliza* WaypointAhead(int more = 0) const;            // of the route: the next one, or so many after it
    const TWptOverRoute* GetWptOverRoute(int slot) const;  // null: none was found
    void Crea_Wpt_Home();
    bool TimerPlay_Extrapola();  // true: it has moved on along its road route

    // ---- Alarms and trainings (Trainings.cpp) ----
    void Ini_Training_ByDist(double metres);
    void Ini_Training_ByCalories(double joules);
    void Ini_Training_ByTime(const TDifTemps& time);
    void Ini_Training_TrackAttack();
    void Ini_Training_Free();
    void End_Training();
    bool Is_Training() const { return Alarma_Entrenamiento; }
    TEnumCampo GetTrainingCampo() const;  // -1: a free one, 0: none
    void KeepLapAlarms();                 // as the settings are now
    void Sonido_Siguiente_Maniobra(bool now);

    // ---- Flying (Flight.cpp) ----
    float Vario();
    float Calcula_Velocidad_Aire() const;  // these two are -1 when unknown
    float Calcula_Speed_To_Fly();
    float Calcula_Fineza_Inst() const;
    float Calcula_Fineza_Media() const;
    bool Requiere_DEM() const { return true; }
    void Recalcula_Corte_DEM();
    void Recalcula_Corte_DEM_Sical();  // when the automatic cut is due
    void Calcula_Planeos_DEM();
    bool Obten_Parametros_Planeo(double& ratio, double& lowClearance, double& reach);

    // ---- Properties (Properties.cpp) ----
    void Guarda_Atributos(DString& text) const;  // appends "Aid*X904=alias*..."
    void Lee_Atributos(const DString& item, bool fromFix);
    void Lee_Entradas(const DString& text);
    void Guarda_Atributos_F() const;  // these two: in the settings
    void Lee_Atributos_F();

    // ---- Painting (Painting.cpp) ----
    bool Pinta(IDCcoord& dc, bool selected, bool withName);  // false: it isn't to be seen
    bool Requiere_Repintar() const { return UltimoV().Temps != Hora_Pintado; }

    virtual TTrackRutaBase* GetAnimationTrack() { return nullptr; }
    virtual DString GetIconName_2D();
    virtual void GetIconName_3D(TStringNomFitx& file);
    virtual void Nom__Elemento_InMap(DString& text);

    // ---- As an element ----
    void Nom__Elemento(DString& text) override;
    TDibIG* GetIcon(int& index, TStringNomFitx& file) override;
    bool IsVisible() override { return Activo && Tiene_Posicion && bits.visible; }
    bool Visible_Modificable() override { return true; }
    bool Incre_Extremos(TRectCoord& r) override;
    bool Busca_Elemento_GPS(const TElementoGPS& e) const override;
    void TeModifique(TeModifiqueParam* = nullptr) override {}
    TPuntoCoord* CoordPtr(int) override;
    bool GetCoordsView(int mode, TPuntoCoord& p, float& course, bool& stopped, float& speed,
                       EPreferedPosView& place, int ms, float& zoom) override;
    void SetViewedPos(const TPuntoCoord& p) override;
    int SetMenuPopup(TVectorComandas& menu, EFlagsContextMenuElemGPS flags, int) override;
    void Pinta_Elemento(IDCcoord& dc, TParamsSubTDib*, TTElementoGPS_Sels* sels) override;
    bool Retorna_Val_Campo_Global2(TEnumCampo field, TValCampo& value, TParamsRetValCampo& p) override;
    void Obten_Campos_Props(TCampos& fields) override;
    bool Campo_Global_Editable(TEnumCampo field) const override;
    bool Modifica_Campo_Global2(TEnumCampo field, TValCampo& value, DString& error) override;
    bool Get_Lista_Campo(IDCcoord* dc, TEnumCampo field, VectorP<TValCampo>& choices) override;

protected:
    virtual void Init_Bitmaps();
    virtual void Crea_Track_Movil() {}                // of a friend, at his first fix
    virtual void FollowWithTrack(const TPuntVol&) {}  // while nothing is recorded
    static void Find3DIcon(TStringNomFitx& file);

    TDibIGyMask* Icono_2D = nullptr;  // not owned
    DString Nom_Icono_Cargado;

private:
    class Values;
    class Painter;

    // Ingestion.cpp
    void Verifica_Alturas(TDatosGPSActual& fix);
    bool Verifica_NoAberrante(const TPuntVol& point);
    bool AddToTrail(TPuntVol& point, bool force);
    bool Updatea_Velocidad_No_Aberrante(TPuntVol& point, bool& merged);
    void UpdateMotion(bool hadPosition, bool merged);
    void UpdateMaxima(const TPuntVol& point);
    void Updatea_Aceleraciones();
    void Calcula_Viento(TPuntVol& point);
    void GuardaDatosExtra(TPuntVol& point);
    void Verificar_Limite_Velocidad();
    void Updatea_Iman();
    void Envia_Puntos_Servidor(const TPuntVol& point);
    void LeeAtributosEntradasGPS(const TDatosGPSActual& fix);

    // Recording.cpp
    void Anyadir_y_Grabar_Track_MovingMap(const TPuntVol& point, bool usable);
    bool FollowClock(TVolGPS& track, const TPuntVol& fix);
    bool IsDueToBeKept(const TVolGPS& track, const TPuntVol& point) const;
    bool IsAfterGap(const TPuntVol& point) const;  // the recorded line is broken there
    void Keep(TVolGPS& track, TPuntVol point);
    TVolGPS* TrackWithHead();  // null: it has no points
    bool Save(TVolGPS& track);
    void RestRecording();  // until its next point, who changes the track is asked, as for any other
    void SetGrowing(bool grows);
    void Calcula_Odometro_Ultimo_Punto();
    float SpeedOfWay(const TPuntVol& from, const TPuntVol& to) const;
    bool NameFromLogBook(TStringNomFitx& name);
    void Verifica_Track_Logbook_Flotas(const TTempsLocal& time);

    // Navigation.cpp
    struct Progress;
    void FollowLine(TTrackRutaBase& line, int skip, Progress& progress);
    void MeasureAgainstLine(TTrackRutaBase& line, TBaliza& next, Progress& progress);
    void TakeLookOf(TBaliza& next);
    void FindWhetherTurnsBack(double toEnd);
    void LookLikeTurnRound();
    void CountOffRoute(bool off);
    bool MeasureTraining(float meanSpeed);
    void MeasureTimes(float meanSpeed, bool timed);
    bool Extrapola_Posicion(unsigned msSinceFix);
    void GoOnWithout(const TElementoGPS& target);

    // Trainings.cpp
    TAlarmaCampo& Anyade_Alarma(TEnumCampo field, int command, std::optional<double> minimum,
                                std::optional<double> maximum);
    TAlarmaCampo& Ini_Alarma_Navegacion(TEnumCampo field, std::optional<double> minimum,
                                        std::optional<double> maximum);
    bool MayArrive() const;
    void ArmArrival();
    void Alarma_Pasando_Baliza(TBaliza& waypoint, bool now, double distance);

    TPuntVolAVG Promedio;
    TStatsPuntoParado Stats_Parado;
    std::optional<TPuntVol> Candidato;  // a jump that waits for the next fix to confirm it
    std::unique_ptr<TCalcVientoDir> Calc_Viento;
    TSunPosition sun_;
    RecentWay recentWay_;
    int Minuto_Guardado = -1;
    int processingMs_ = 0;  // of the last fix
    unsigned Tick_Ultimo_Paquete = 0, Tick_Aviso_Velocidad = 0;
    unsigned Tick_Busqueda = 0, Tick_Extrapolacion = 0, tickOnLine_ = 0;
    unsigned mucho_mas = 0;  // counts the wide searches
    RefElemento lookTakenFrom_;
    bool goesAgainstWay_ = false, turnRoundTold_ = false;
    // at the next waypoint, and the heading line's end
    std::array<float, 2> depthsAhead_{kNoDepth, kNoDepth};
    std::pair<int, double> armedLaps_{-1, 0};  // mode and size

    std::optional<TPuntVol> head_;
    double heard_ = 0;  // when the recording's end came, by the computer's clock; 0: unknown
    struct Astray {
        double time = 0, step = 0;  // since the one before, if that was astray, too
    } astray_;                      // the last fix, if its time doesn't fit the recording
    bool interrupted_ = false;      // the next recorded point begins a stretch
    bool measuresSpeed_ = false;    // its receiver: a speed of 0 means that it stands
    bool saveFailed_ = false;
    bool isGrowing_ = false;  // the track saves itself
    TTempsUTC Hora_Grabado;
    TTempsLocal logBookDate_;  // empty unless the log book has named the track

    TPuntoCoord Pos_Vista, position_;
    unsigned viewedTick_ = 0;
    double Hora_Pintado = 0;
    std::shared_ptr<TObjeto3D> Objeto3D;
    TStringNomFitx loaded3D_;
};

// The mobile that records a track; null: none.
inline TDatosMovilMovingMap* RecorderOf(const TVolGPS& track) {
    return static_cast<TDatosMovilMovingMap*>(track.datos_movil);
}

// Replays a track or route.
class TDatosMovilMovingMapPlayTrack : public TDatosMovilMovingMap {
public:
    TDatosMovilMovingMapPlayTrack(TDatos_VarnoGPS& document, TControlFlota& fleet, int port);
    ~TDatosMovilMovingMapPlayTrack() override;

    ElementRef<TTrackRutaBase> played;
    const TContenedor* reportedAttachments = nullptr;  // only compared
    float reportedSpeed = 1;

    void TakeFigures(const TTempsUTC& now);  // those that the track has come to by then
    float RecentSpeed(double seconds);       // the mean of the last ones, by the track's clock

    TTrackRutaBase* GetAnimationTrack() override { return played; }
    DString GetIconName_2D() override;
    void GetIconName_3D(TStringNomFitx& file) override;
    void Nom__Elemento(DString& text) override;
    void Nom__Elemento_InMap(DString& text) override;
    bool GetCoordsView(int mode, TPuntoCoord& p, float& course, bool& stopped, float& speed,
                       EPreferedPosView& place, int ms, float& zoom) override;

private:
    bool NameOfPlayed(DString& text);

    std::unique_ptr<PlayedFigures> figures_;  // null: it plays a route
};

// Shows where a friend is, by his face.
class TDatosMovilMovingMapFriend : public TDatosMovilMovingMap {
public:
    TDatosMovilMovingMapFriend(TDatos_VarnoGPS& document, TControlFlota& fleet, int port, const char* id,
                               TElementoGPS* person);

    ElementRef<TFriend> person;  // null once he is gone

    bool AppendTrackLog(const DString& log);  // points in the lines of a TRK file, joined by ";|"

    DString GetIconName_2D() override;
    bool IsVisible() override;

protected:
    void Init_Bitmaps() override;
    void Crea_Track_Movil() override;
    void FollowWithTrack(const TPuntVol& point) override;

private:
    TDibIGyMask face_;
};

float GetPorcentajeHRM(float pulse, float rest);  // of the way from `rest` to the user's highest heart rate
float Angulo_Rotacion_Pantalla();
