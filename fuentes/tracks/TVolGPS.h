#pragma once
#include <array>
#include <optional>
#include <vector>

#include "geo/positions/TRectCoord.h"
#include "tracks/PointBlock.h"
#include "tracks/TCamposPuntVol.h"
#include "tracks/TIntervalSubtrack.h"
#include "tracks/TTrackRutaBase.h"
#include "tracks/TVolGPSresum.h"
#include "tracks/analysis/SpeedFilter.h"
#include "tracks/fields/TCategoria.h"
#include "tracks/sections/TListaTramosVol.h"

class BoxTree;
class ScreenTransform;
class TBalizas;
class TDatosFirmaIGC_md5_FicheroZKV;
class TPolar;
class TRuta;
enum class XmlDialect;
struct TDatosPintarTrack;
struct TrackCache;

// Lines of an IGC file that are written again as they were read.
struct TDatosExtra_IGC {
    DString a_record;
    std::array<DString, 4> headers;
    DString i_record;  // empty: it is made from `campos_punto`
};

// What describes a track, apart from its points and what follows from them. Copied as a whole.
struct TrackHeader {
    DString nombre_corto;  // shown in the place of the file's name
    DString comentarios, enlace, email, id_usuario;
    DString despegue, aterrizaje;
    VectorS<TCategoria> categorias;  // all seven, in the order of their fields
    TDifTemps hora_local;            // UTC minus local time, when `hora_local_fijada`
    bool hora_local_fijada = false;

    // Who made it, and with what
    DString piloto, segundo_tripulante;
    DString tipo_ala, id_ala, id_concurso, clase_concurso, nombre_polar;
    double peso = 80;         // kg, with the equipment
    int edad = 25, sexo = 0;  // 0: male
    double vo2max = 40, coef_arrastre = 0;
    DString modelo_gps, id_gps, serie_gps, sensor_presion;
    DString nombre_en_gps;                   // on the device that it came from
    int device_index = 0, course_index = 0;  // its numbers there

    // Its line
    TStringNomFitx icono, icono_3d;
    TColorIG color2 = kNoColour;
    int ancho = 2;            // pixels
    float ancho_metros = -1;  // negative: none
    static constexpr int kStyleFromFile = -2;
    int estilo_linea = 0;
    DString estilo_fichero;
    TDibIG* estilo_dib = nullptr;  // the symbol cache's
    int modo_pintar = 0;           // 1: as wide on the ground as the live track

    // The log book
    int num_vuelo = -1, num_segundo = -1, indice_libro = -1;
    DString mobile_id;  // of the fleet's unit that flew it
    bool con_segundo = false;
    TDifTemps tiempo_diario;

    // Figures given by the device or the user, which go before the computed ones
    float vario_max_fijo = 0, vario_min_fijo = 0;
    int altura_min_fija = 0, altura_max_fija = 0;
    float distancia_fija = 0, energia_fija = -1;
    bool distancias_leidas = false;  // the points' distances came from the file
    bool sin_track = false;          // made by hand, with two placeholder points

    // The signature
    bool firmado = false, firma_propia = false, es_curso = false;
    DString registro_g;
    DString texto_firmado;       // the whole file, when somebody else signed it
    uint64_t signed_points = 0;  // a fingerprint of the points in that text; 0: not taken

    // What files keep
    TCamposPuntVol campos_punto;
    TDatosExtra_IGC extra;
    bool b_longitud_fija = false, tiempos_reales = true;
    int version_fichero = 0, entero_trk = 0, numero_132 = 0;
    TTempsUTC fecha_trk;
    TDifTemps dif_trk;
    std::array<int, 3> ozi_atributos{-1, -1, 0};
};

// What Recalculate derives from the points, beside `extremos`. A file's summary may fill some of it.
struct TrackTotals {
    double distancia = kUnknownTotal, distancia_3d = kUnknownTotal;
    float intervalo_medio = 0, distancia_media = 0;  // between two points
    float altura_min = 0, altura_max = 0, vario_max = 0, vario_min = 0;
    float vel_sensor_media = 0, vel_sensor_max = 0, cadencia_media = 0, cadencia_max = 0;
    float pulso_medio = 0, pulso_max = 0;
    float ascenso_acumulado = -2;  // below -1: not computed yet
    bool sin_fecha = false;        // most points are dated before 1990
    bool duracion_nula = false;
    bool con_altura_baro = false, con_altura_gps = false, con_posiciones = false, con_suelo = false;
    bool con_descripciones = false, varios_tramos = false;
    // Which elevation models told the ground heights that its points keep, as GroundHeights::Changes(); 0:
    // its file told them.
    unsigned ground_models = 0;

    // The second pass: call UpdateEnergy before reading these
    float velocidad_max = 0, pendiente_max = 0, pendiente_min = 0;
    TDifTemps tiempo_parado, tiempo_subiendo;
    double energia = 0, energia_subiendo = 0, energia_estimada = 0, energia_estimada_subiendo = 0;  // joules

    // Only from a file's summary
    TTempsUTC salida_resumen, llegada_resumen;
    float ascenso_resumen = kUnknownTotal, ascenso_resumen2 = kUnknownTotal;      // climb, descent
    float vel_media_resumen = kUnknownTotal, vel_media_resumen2 = kUnknownTotal;  // moving, over all
};

// A track: a recorded hike, ride or flight, or the one being recorded.
//
// Metres, m/s, seconds and radians; ranges of points include both ends, and a negative end is the track's.
// A point that isn't `joined` begins a new stretch: the step to it is neither drawn nor counted. A point with
// `DatosTramo` begins a section. The waypoints of the base list belong to the points that carry them.
//
// Who changes `puntos` himself calls TeModifique, or sets `recalcular` and calls Recalculate; the operations
// here do that. Searches and painting go by a tree of boxes, and cost what is near or seen. Edits belong to
// the main thread, but for appending under a write block (TThreadBlockElem).
class TVolGPS : public TTrackRutaBase, public TrackHeader, public TrackTotals {
public:
    enum : int { kRecalculateLater = 4, kNoFigureChanges = 8 };              // TeModifiqueParam
    enum : int { kUnsigned = 0, kOwnSignature = 1, kForeignSignature = 2 };  // Tipo_Firma
    enum : int { kRenewOwnSignature = 1, kDropAnySignature = 2 };            // Cancela_Firma
    // The last one only where a long pause also breaks the line.
    enum : int { kSplitAtPauses = 0, kSplitBySize = 1, kSplitBySections = 2, kSplitIntoFlights = 3 };
    enum : int { kUserSections = 0, kThermals = 1, kDistanceLegs = 2, kTimeLegs = 3 };  // "TrackLegMode"

    explicit TVolGPS(TElementoGPS* parent = nullptr);
    ~TVolGPS() override;

    PointBlock puntos{this};
    std::unique_ptr<TListaTramosVol> tramos;            // never null
    std::unique_ptr<TRuta> tarea;                       // declared in its file; may be null
    SpeedFilter speed_filter;                           // of live points
    bool recalcular = true, recalcular_energia = true;  // the totals, and their second pass, are due
    unsigned short proy_puntos = 0;                     // the projection of PosProy; 0: none
    unsigned plazo_suelo_3d = 0;  // tick at which the 3D view asks for the ground again; 0: never

    bool en_vivo = false;                 // the moving map records it
    bool was_live = false;                // ... and the track that this one is a copy of
    bool otra_parte = false;              // ... for somebody else: it never counts as modified
    bool descargando = false;             // stands for a download that is running
    bool namesActivity = false;           // its file does: nobody has to guess it
    TElementoGPS* datos_movil = nullptr;  // the mobile that records it: see RecorderOf
    int indice_pintado = -1;              // where the painting of its newest points goes on

    // Saving bit by bit
    TTemps ultimo_guardado;
    std::unique_ptr<TDatosFirmaIGC_md5_FicheroZKV> firma_en_curso;  // may be null
    int puntos_guardados = 0, reduccion_fin = -1, reduccion_ini = -1;
    int ancho_resumen = 0, pos_resumen = -1;  // of the summary in its TRK file

    // ---- Names and settings (TVolGPS.cpp) ----
    void SetValoresDefecto();  // pilot, site and aircraft from the settings
    TColorIG Set_Color_Aleatorio();
    void Set_Hora_Local(const TDifTemps& offset, bool notify);
    void SetPiloto(const char* name);
    void Set_Datos_GPS(const char* name, const char* version, const char* serial, const char* pilot,
                       const char* id);
    void SetNewNameEditing();
    bool Vuelo_De_Libro() const;
    void Anula_Nombre_Logbook();
    void Asigna_Despegue_Basedatos();
    virtual TDifTemps Hora_Local_Vol() const;  // that of the track, else of its day
    virtual DString Nom_Piloto() const { return piloto; }
    void MarkModified();  // by something from which no figure follows: a text, a colour

    // ---- The signature (Signature.cpp) ----
    // Another party's is lost with any change of the points or of a signed field. The program's own is made
    // anew at each saving.
    bool Vuelo_Firmado() const;
    bool EsFirma_Varno_GPS() const;
    void Firma_Vuelo_VarnoGPS();         // unless it is a course, or has another party's
    void CancelaFirmaIGC_ModifPuntos();  // any signature is lost
    void CancelaFirmaIGC_Borrando();     // the program's own stays
    void CancelaFirmaIGC_PropsPiloto() { CancelaFirmaIGC_Borrando(); }
    void KeepSignedText(std::string_view text);  // the file of its points as they are now
    void DropOutdatedSignature();                // if they have changed since
    static bool IsSignedField(TEnumCampo field);

    // ---- Flights (flight/) ----
    void Calcula_Termicas(int first, int last);    // its sections become thermals and glides
    void Calcula_Balizas_Termicas(TBalizas& set);  // adds a waypoint for each, whatever its sections are
    bool Calcula_Vientos();                  // and airspeeds, unless it has some; it isn't modified by that
    TPolar* Abre_Polar();                    // the one it names, else the default; may be null
    float Calcula_VelocidadMcCready(int i);  // the airspeed to fly; 0: none

    // ---- Recalculation (analysis/Recalculation.cpp) ----
    // Does nothing unless `recalcular`. A long one without a monitor shows its progress; cancelled, it stays
    // due.
    void Recalculate(bool sections = true, bool second_pass = false, bool distances = true,
                     TMonitorProc* monitor = nullptr);
    void RecalculateExt(TMonitorProc* monitor) { Recalculate(true, false, true, monitor); }
    void RecalculateTodo() override;  // whether due or not
    void UpdateEnergy();              // brings the second pass up to date
    void Calcula_Rect_Extremos();
    void VerificaCamposExtra();  // lists the sensors that the points have in `campos_punto`
    bool Incre_Extremos_Punts(TRectCoord& r, int first, int last) const;
    bool Incre_Extremos_Temps(TRectCoord& r, const TIntervalSubtrack& interval) const;
    const BoxTree& Boxes() const;
    unsigned long long Version() const;  // never the same after a change, nor for another track

    TVolGPS& Init_Cache_Aberracion();
    void Cache_Aberracion_Calcula_Velocidad(float& speed, int i, TTipoAberracion& kind,
                                            TTipoMovingMap mobile);
    float Cache_Aberracion_Velocidad_Maxima() const { return speed_filter.cache_vel_max; }
    bool Aberracion_2_Puntos(const TPuntVol& previous, const TPuntVol& next, TTipoAberracion& kind,
                             TTipoMovingMap mobile) const;
    TTipoAberracion Cache_Aberracion_Check_Aceleracion(float speed, TTipoMovingMap mobile) const;
    void Cache_Aberracion_Guarda_Ultimo_Punto(float speed);
    TVolGPS& Cache_Aberracion_Check_Aceleracion_Al_Iniciar();

    // ---- At one point; 0 where there is none (analysis/Kinematics.cpp) ----
    float Velocidad_Punto(int i) const;
    float Velocidad_Punto_Inst(int i, int reach) const;  // from so many points before to as many after
    float Velocidad_Varno_Media(int i) const;            // along the navigated route
    float Vario(int i) const;
    float Calcula_Vario(int i, int reach) const;
    float Vel_Viento_Punto(int i) const;  // -1: not known there
    int Dir_Viento_Punto(int i) const;    // degrees
    float Rumbo_Punto(int i) const;       // as recorded, else computed
    float Rumbo_Punto3(int i) const { return Rumbo_Punto(i); }
    float Calcula_Rumbo_Punto(int i) const;
    float Calcula_Angulo_Giro(int i) const;                // positive to the left
    void Obten_Velocidad_vec3D(vector3D& v, int i) const;  // east, north, 0
    void AceleracionesRadios_Punto(int i, float& radius, float& sideways, float& forward, bool exact,
                                   vector3D& acceleration) const;  // positive to the right
    float Calcula_Fineza_Punto(int i) const;
    float Calcula_Fineza_Punto_Media(int i, int reach) const;
    float Calcula_Pendiente_Punto(int i) const;  // -2 to 2
    static constexpr float kSlopeOfTrack = -10;  // in the place of a given slope
    float Potencia_Punto(int i) const;           // watts
    float Potencia_Estimada_Punto(int i, int method = -1, float slope = kSlopeOfTrack) const;
    float Energia_Entre_Puntos(int first, int last, float slope = kSlopeOfTrack) const;

    // ---- Times and distances (analysis/Times.cpp) ----
    TTempsUTC Hora__Salida() const override;
    TTempsUTC Hora__Llegada() const override;
    TTempsLocal Hora__Salida_Local() const { return {Hora__Salida(), Hora_Local_Vol()}; }
    TTempsLocal Hora__Llegada_Local() const { return {Hora__Llegada(), Hora_Local_Vol()}; }
    TTempsUTC Temps_Punt_UTC(int i) const override;
    TTempsLocal Temps_Punt_Local(int i) const override { return {Temps_Punt_UTC(i), Hora_Local_Vol()}; }
    TDifTemps Duracion() const;
    TDifTemps Duracion_Entre_Puntos(int first, int last) const;
    TDifTemps Duracion_Entre_Posiciones(double from_distance, double to_distance) const;
    double Posicion_TiempoF(const TTempsUTC& t, bool outside) const override;
    double Posicion_TiempoFd(const TTemps64_UTC& t, bool outside) const;
    double Posicion_Metros_Tiempo(TTempsUTC& t, bool outside) const override;
    int Posicion_Distancia(double distance) const override;  // the first point that far, else the last
    int NPunt_Vol(const TTempsUTC& t) const;                 // the first later point, else the last
    bool Intervalo_a_Punts(const TIntervalSubtrack& interval, double& from, double& to) const;
    bool InInterval(const TIntervalSubtrack& interval, int i) const;
    // Its times don't tell all of its points apart: it is planned, or was joined to a plan or a later track.
    bool IsMarkedByDistance() const;
    double Distancia_Total_Hasta(int i) const override;
    bool Datos_Por_Tiempo(const TTempsUTC& t, TDatosPuntoTrack& data) override;
    void Rew_Previus(TTempsUTC& t) override;
    void FF_Next(TTempsUTC& t) override;

    // ---- Statistics (analysis/Statistics.cpp) ----
    double Distancia_Total() const override { return distancia; }
    double Distancia_Total_xyz() const { return distancia_3d; }
    float Calcula_Ascension_Acumulada(int first, int last, bool ascent) const;
    float Velocidad_Media(bool with_stops);
    float Velocidad_Media(const TTempsUTC* t, float window);  // over the last seconds; negative: while moving
    float Velocidad_Maxima();
    void Calcula_Vueltas(int first, int last, int& left, int& right, bool& complete) const;
    float Calcula_Potencia_Tramo(int first, int last) const;
    double Area_Track() const;  // positive clockwise
    void Calcula_Alturas_Max_Min(float& max, float& min) const;
    float Max_Vario() const;
    float Min_Vario() const;
    float Calcula_Tiempo_Gravacion() const { return intervalo_medio; }
    float Calcula_Distancia_Gravacion() const { return distancia_media; }
    bool Vuelo_con_Alturas() override;
    bool Vuelo_con_Track2D() const { return con_posiciones; }
    bool Vuelo_con_TrackSuelo() const { return con_suelo; }
    // The ground heights that its points keep. They are given those of the open elevation models between the
    // last two; the first of these drops those of other models.
    bool HasOldGround() const;  // of other models than those that are open now
    void BeginGroundOfModels();
    void EndGroundOfModels();
    bool Vuelo_3D() { return Vuelo_con_Alturas() && con_posiciones; }
    void Obten_Str_Datos(DString& text);
    void Obten_String_Datos_Diario(DString& text) const;

    // ---- Searches (analysis/Searches.cpp, painting/Picking.cpp) ----
    // The nearest point within `radius`, or with `first` 1 the first one within it; -1: none. `distance`
    // becomes that of the answer, or else that of the nearest point.
    int Localiza_Punto(int from, const TPuntoCoord& position, float radius, int first = 0,
                       float* distance = nullptr) const;
    bool Primer_Punto_ValidoXY(TPuntoCoord& position) const;
    int BuscaPuntoXYvalid(int i, int step) const;
    int BalizaAsociable(const TBaliza& waypoint, float& radius) const;  // the point for it, or -1
    bool BalizasAsociable(const TBalizas& set) const;
    // What lies nearest to a pixel of the view as it is now, if it is nearer than `distance` (negative: at
    // any distance): both results are then replaced. So one call for each track finds the nearest of all.
    // Points are measured by |dx| + |dy|; a segment, named by its later point, by the true distance.
    bool PickPoint(const IDCcoord& dc, const TPointIG& pixel, float& distance, int& point) const;
    bool PickSegment(const IDCcoord& dc, const TPointIG& pixel, float& distance, int& segment) const;
    // Where the line passes within that distance on its way to or from the point: 2.25 is a quarter of the
    // way from point 2 to the next. -1: nowhere.
    double PickBeside(const IDCcoord& dc, const TPointIG& pixel, double distance, int point) const;

    bool Localiza_Punto_Polilinea(int leg, const TPuntoCoord& position, TDatosBuscarPunto& search) override;
    double Distancia_entre_wpt(int from, int to) const override;
    bool CalculaTiempos_Ruta(int leg, double to_next, TDifTemps& next, TDifTemps& end, float speed,
                             float here) const override;
    bool CalculaPendientes_Ruta(int leg, double to_next, double to_end, double here, float& end, float& next,
                                float& ahead) const override;

    // ---- Adding and removing points (editing/Points.cpp) ----
    // These three move a point made with `new` in and delete it. They answer its index.
    int Anyade_Punto(TPuntVol& point, int at = -1, bool notify = true);
    bool Anyade_Punt(TPuntVol& point, bool, bool recalculate);  // at the end, from any thread
    // In the order of time; joined to neighbours less than `max_gap` seconds away, when that is above 0.
    // -1: it is there already, and stays the caller's.
    int Anyade_Punto_Temps(TPuntVol& point, int max_gap);
    int Anyade_Punto_cp(const TPuntVol& point, int at = -1, bool notify = true);
    int Anyade_Punto_Temps_cp(const TPuntVol& point, int max_gap);
    bool Anyade_Datos_Ultimo_Punto(const TPuntVol& reading);  // true: it is of the last point's moment
    int Inserta_Punto(int at, const TPuntoCoord& position, bool notify);
    void Crea_Sin_Track(const TTempsUTC& start, const TDifTemps& duration);

    // Breaks and starts of sections pass on to the next point that stays.
    std::unique_ptr<TPuntVol> Elimina_Punto(int i, bool notify, bool destroy = true);  // null with `destroy`
    int RemovePoints(const std::function<bool(int index)>& goes);  // in one pass; the caller tells the track
    int DeleteSelectedPoints();                                    // answers how many
    void Elimina_Inicio(int count);
    void Elimina_Final(int first);
    void Elimina_Subtrack(const TIntervalSubtrack& interval);
    void Borra_Antes_de(const TTempsUTC& t) { Elimina_Inicio(NPunt_Vol(t)); }
    void Borra_Despues_de(const TTempsUTC& t);
    void Eliminar_Repetidos();
    void VerificaComentarios();  // drops the points' waypoints when all, or more than 1000, have one

    // ---- Whole tracks (editing/WholeTracks.cpp) ----
    void Asigna_Vuelo(const TVolGPS& other, int first = 0, int last = -1, bool recalculate = true);
    bool Crosses(const TIntervalSubtrack& interval) const;  // it was on its way then, or is that long
    bool Crea_Subvuelo(TVolGPS& part, const TIntervalSubtrack& interval) const;
    void Corta_Track(int i, TVolGPS& rest);  // both keep point i
    bool Hay_Interrupciones() const;
    bool Parte_en_Vuelos(int mode, VectorP<TVolGPS>& pieces, int size) const;  // appends new tracks
    void Importa_Puntos(const TVolGPS& other, int first, int last, bool at_end, bool reversed, bool headers);
    void Importa_Puntos_Merge(const TVolGPS& other);
    // The altitudes in the place of its own, or only those of the pressure beside them; sensors in any case.
    void Importa_Alturas_De(TVolGPS& other, bool altitudes, bool pressure_altitudes = false);
    void Invertir();
    void Cambiar_Punto_Inicio(int i);
    void Cambia_Datums_Todo_R(int from, int to, bool notify);
    void Asigna_Fecha_Velocidad(const TTempsUTC& start, double speed);
    void ModificaVelocidadTramo(int first, int last, float speed);  // asks the user
    bool PreguntaModificarTiempos() const;
    void Pasa_GPS_a_UTC();

    // ---- Repairs (editing/Repairs.cpp) ----
    void Busca_Puntos_Aberrantes(VectorO<int>& list) const;
    void Elimina_Puntos_Aberrantes();
    void Filtra_Puntos() {}
    bool Hay_Parados_Despegue_Aterrizaje() { return Elimina_Parado_Despegue_Aterrizaje(true); }
    bool Elimina_Parado_Despegue_Aterrizaje(bool only_check);
    bool Elimina_Puntos_Intervalo_Temps();
    void Interpola_Puntos_Erroneos();
    bool Calcula_Aceleraciones_Puntos();
    bool Calculate_Intermediate_Points_Acc();

    // ---- Sections (sections/TrackSections.cpp) ----
    void Calcula_Tramos(bool extend = false);  // extend: points were only appended
    void Calcula_Tramos_Fitness(bool extend);
    int Punto_Inicio_Tramo(int i) const;  // where the point's section starts
    int Punto_Final_Tramo(int i) const;   // the last point before the next break or section
    int SectionEnd(int i) const;          // ... before the next section
    TTramoTrack* Busca_Tramo_Punt(int i) const;
    double Distancia_Siguiente_Tramo(double distance) const;
    TTramoTrack* Crea_Nuevo_Tramo(int i);        // from a copy of that point; null where a break follows it
    bool Cambia_Inicio_Tramo(int start, int i);  // the section starts after point i instead
    bool CancelaCambioTramoTrackEn(int start);
    bool Cancela_Tramos(bool only_small_gaps);
    bool Tramos_Cancelar_Microcortes();
    void Elimina_Tramo(int i);         // with its points
    TDatosTramoTrack* SetHdrTramo0();  // the first section gets the track's line
    void LeeHdrTramo0();               // a lone section gives it back

    // ---- Waypoints at points (editing/Children.cpp) ----
    TBaliza* Crea_PuntoRoadbook(int i);
    TBaliza* RetoraBalizaPunto(int i) const;
    void Crea_Pk_Punt(int i, double km);  // a kilometre post
    double Calcula_Pk_Punt(int i) const;

    // ---- Painting (painting/) ----
    void Pinta(IDCcoord& dc, TDatosPintarTrack& request);
    bool PreCalculosPintar(TDatosPintarTrack& request) const;  // false: nothing is painted
    void Pinta_Tramos_Continuos_S(IDCcoord& dc, TDatosPintarTrack& request);
    void Pinta_Tramos_Continuos(IDCcoord& dc, TDatosPintarTrack& request);
    // One stretch from `first`, in the style of the section at `start`; answers the next stretch's, or -1.
    int Pinta_Tramo_Continuo(int start, int first, IDCcoord& dc, TDatosPintarTrack& request);
    int Espesor_Punto(IDCcoord& dc, int i, const TDatosPintarTrack& request) const;
    void Selecciona_Puntos(int count, const int* indexes, IDCcoord& dc);  // marks them

    void Calcula_Puntos_Proy(unsigned short projection);  // chooses that of PosProy
    vector2D PosProy(int i) const;
    // Where the points were in the last painting with `guardar_pantalla`; x is kOffScreen for nowhere.
    static constexpr int kOffScreen = -10000;
    TPointIG PuntoPantalla(int i) const;
    void Calcula_pant(const IDCcoord& dc);  // as if it had been painted there
    void Anula_Pant() { screen_ = nullptr; }
    bool Selecciona_Puntos_Rect(const TRectIG& r);
    TColorIG ColorVar(int i);               // as the field or the legs colour that point
    void PreCalculaColorVariable(int = 0);  // the scale has changed

    // ---- Fields and menus (fields/) ----
    // As a plain number in the international unit, for loops; none for texts and missing values.
    std::optional<double> PointValue(TEnumCampo field, int i);
    bool Retorna_Valor_Tramo(int first, int last, TEnumCampo field, TValCampo& value, TParamsRetValCampo& p,
                             bool by_time);  // the mean
    void Genera_String_Info_Campos(const TCampos& fields, int i, DString& text, int reference);
    TCategoria* Category(TEnumCampo field);  // null: no such
    bool SoportaCategorias() const;
    static void Anyade_Campos_ColorVariable(VectorP<TValCampo>& choices);
    void AnyadeSubmenuTramos(TVectorComandas& menu, EFlagsContextMenuElemGPS flags) const;
    static bool AddSendToTrackProvidersSubMenu(TVectorComandas& send, TVectorComandas& share, bool own);
    static void Anyade_Submenu_OrderBy(TVectorComandas& menu);

    // ---- Files (formats/) ----
    // Readers append to the points. A damaged file opens with its whole points, leaves a note ("@...") in the
    // error text, and asks for a name when it is saved. A failed save leaves the old file and the track's
    // name. With `header_only`, TRK, BTRK, PLT and IGC files give their summary and first point.
    bool Lee(const TStringNomFitx& file, DString& error, TMonitorProc* monitor = nullptr) override;
    bool LeeEx(const TStringNomFitx& file, DString& error, TMonitorProc* monitor, bool header_only,
               const char* options) override;                               // option "/noRecalc"
    bool LeeFitx(TFicheroZKV& trk, DString& error, TMonitorProc* monitor);  // and recalculates
    // TRK, BTRK, IGC, PLT, GPX and LOG files become its own; the other formats are exports.
    bool GravateComo(const TStringNomFitx& file, DString& error, TMonitorProc* monitor = nullptr,
                     const char* options = nullptr) override;
    bool GravaStream(TFicheroStreamElementoGPS& s) override;
    bool LeeStream(TFicheroStreamElementoGPS& s) override;
    void Lista_Todos_Archivos(VectorS<TStringNomFitx>& main, VectorS<TStringNomFitx>& attached) override;
    bool GetTitulo(DString& text) override;
    bool Punto_Interior(const TPuntoCoord&, float) override { return false; }

    // Appends the new points to its TRK, IGC or GPX file, then thins those in memory but the newest `keep`.
    // The first call continues a file that is there.
    bool GravateAppendReduciendo(DString& error, int keep);
    // unless its file exists; see formats/TrackNames.h
    void Set_Nombre_Nuevo(int flight, const char* suffix);
    void Set_Nombre_Nuevo_IGC_Reducido(DString& name, int flight) const;
    void Set_Nombre_Nuevo_IGC_Largo(DString& name, int flight) const;
    bool Verifica_Nombre_IGC_reducido() const;

    // Single formats. These neither recalculate, nor change the track's name; open files stay open.
    bool Lee_TRK(TFicheroZKV& file, DString& error, TMonitorProc* monitor, bool header_only);
    bool Guarda_TRK(TFicheroZKV& file, TMonitorProc* monitor);
    void GeneraResumen_TRK(DString& text);  // these two append
    void GeneraPerfil_TRK(DString& text) const;
    int LeeResumen_TRK(const DString& text);  // answers the number of its fields
    bool LeePerfil_TRK(const DString& text);
    void ActualizaResumen_TRK();  // in its file, in place
    bool Lee_BTRK(const TStringNomFitx& file, DString& error, TMonitorProc* monitor, bool header_only);
    bool Guarda_BTRK(const TStringNomFitx& file, DString& error, TMonitorProc* monitor, const char* options);
    bool Guarda_Puntos_BIN(TFicheroZKV& file, EProyeccion form);
    bool Lee_Puntos_BIN(TFicheroZKV& file, EProyeccion form);
    bool Lee_IGC(TFicheroZKV& file, DString& error, TMonitorProc* monitor, bool header_only);
    bool Set_IGC(const DString& text, DString& error, TMonitorProc* monitor);  // and keeps the text
    bool Guarda_IGC(TFicheroZKV& file, DString& error, bool sign, TMonitorProc* monitor);
    bool Lee_XML(const TStringNomFitx& file, DString& error, TMonitorProc* monitor);  // joins all its tracks
    bool Lee_GPX(TItemXML& trk, DString& error);                                      // recalculates
    bool Lee_SubItem_XML(const TItemXML& item, XmlDialect dialect);
    void Guarda_GPX(TItemXML& trk) const;
    bool Guarda_GPX(TFicheroZKV& file, DString& error, TMonitorProc* monitor);  // a whole document

    // For the services that tracks are shared with (online/).
    static const char* GetFieldType(TEnumCampo field);  // its key in the report; "": none
    static void Get_Descripcion(CJSON& object, TEnumCampo field);
    static std::unique_ptr<CJSON> Get_Descripciones();
    bool Guarda_JSON_REPORT(const TStringNomFitx& report, const TStringNomFitx& track_file,
                            const DString& provider, const TStringNomFitx& graph,
                            const TStringNomFitx& map_track, DString& error);
    static void DownloadTrackProviders();  // in the background; see online/TrackProviders.h

    // ---- As a line ----
    int NumeroPuntos() const final { return puntos.Numero(); }
    bool PuntoExiste(int i) const final { return puntos.Existe(i); }
    bool EsTrack() const override { return true; }
    bool Track_sin_Fecha() const override { return sin_fecha; }
    bool TieneDescripciones() const override { return con_descripciones; }
    bool BuscaTramoPunto(int i, int& leg, int& in_leg) const override;
    bool Incre_Extremos_2(TRectCoord& r, int, int) override { return Incre_Extremos(r); }
    bool Retorna_Extremos_Campo(TEnumCampo field, double& min, double& max, bool international, int first,
                                int last) override;
    bool Retorna_Val_Campo_Punto_2(TEnumCampo field, int, int i, TValCampo& value,
                                   TParamsRetValCampo& p) override;
    DString Comentario_Tramo_2(int, int i) override;
    TDibIG* Imagen_Tramo_2(int i, int, int& from_waypoint) override;
    const char* GetIconName_2D() const override { return icono; }
    void GetIconName_3D(TStringNomFitx& name) const override { name = icono_3d; }
    bool GetPilotName(DString& name) const override;

    // ---- As an element ----
    void PreDelete() override;
    void Vacia() override;
    bool Clonate(TParamsClonate& p) const override;
    void TeModifique(TeModifiqueParam* p = nullptr) override;
    bool Modificado() const override { return !otra_parte && bits.modificado; }
    bool UnLoad() override;
    void Nom__Elemento(DString& text) override;
    DString FileOrName() const;  // without its folder; a member of a set goes by its name
    TStringNomFitx Get_Nom_Guardar_Como() const override;
    bool NombreElemNatural() const override;
    bool RequierePreguntarProy(const TStringNomFitx& name) const override;
    TDibIG* GetIcon(int& index, TStringNomFitx& file) override;
    bool PermisoBorrarArchivo() override { return true; }
    bool Visible_Modificable() override { return true; }
    int PuedeCopiarCortarPegarBorrar() override;
    int Tipo_Firma() const override;
    bool Cancela_Firma(int which) override;
    size_t MemoriaUsada() override;
    bool GetElemTime(TTempsUTC& t) override;
    void Cambia_Datums_Todo(int from, int to) override { Cambia_Datums_Todo_R(from, to, true); }
    bool Incre_Extremos(TRectCoord& r) override;
    TPuntoCoord* CoordPtr(int i) override;
    double Rumbo(int i) override { return Calcula_Rumbo_Punto(i - 1); }

    TContenedor* GetContenedor(int i) override;  // of that point, else its own
    bool TieneHijos() const override;
    int ObtenHijos_Adv(VectorP<TElementoGPS>& children, TObtenHijosParams* p) override;
    int Indice_Subobjeto(const TElementoGPS* e) const override { return puntos.Busca_Numero(e); }
    TElementoGPS* GetSubObjeto(int i) override { return puntos.Existe(i) ? &puntos[i] : nullptr; }
    bool Busca_Elemento_GPS(const TElementoGPS& e) const override;
    bool Desplaza_Orden_hijo(TElementoGPS*, int) override { return false; }
    bool Aceptas_Drag(TElementoGPS& e, bool drop) override;
    // A point or a waypoint is deleted, and `p.copied` is the one that took its place.
    bool Inserta_Hijo(TElementoGPS& child, TParamsInsertaHijo& p, DString& message) override;
    bool Saca_Hijo(TElementoGPS& child) override;
    void Saca_Hijo_Destr(TElementoGPS& child) override;
    bool Elimina_SubObjeto(int i) override;
    bool Asocia_Icono(const TDibIGyMask& icon, long long i, const TPuntoCoord&) override;
    int Dragable(int kind, int i) override;
    bool Desplaza_a(TPuntoCoord& position, int i, EMoveFlags flags) override;
    bool Desplaza_Todo(const vector2D& metres, float gps, float baro, const TDifTemps& time) override;
    int Click_Edit(TPuntoCoord& position, long long& index, TElementoGPS*, DString& message,
                   unsigned short) override;
    void Deselecciona() override;

    void Pinta_Elemento(IDCcoord& dc, TParamsSubTDib* sub, TTElementoGPS_Sels* sels) override;
    void Pinta_Drag(IDCcoord& dc, const TPointIG& mouse, int i, int mode) override;
    void Hint_Elemento(THintElementoParams& p) override;

    bool Retorna_Val_Campo_Global2(TEnumCampo field, TValCampo& value, TParamsRetValCampo& p) override;
    bool Retorna_Val_Campo_Punto(TEnumCampo field, int i, TValCampo& value, TParamsRetValCampo& p) override;
    TElementoGPS* Retorna_Val_Campo_Elemento(TEnumCampo field) override;
    bool Campo_Global_Editable(TEnumCampo field) const override;
    bool Modifica_Campo_Global2(TEnumCampo field, TValCampo& value, DString& error) override;
    // Sections with a look of their own keep it.
    bool ModifyButSections(TEnumCampo field, TValCampo& value, DString& error);
    int PuedeEmpilarPropUndo(TEnumCampo field) override;
    bool Get_Lista_Campo(IDCcoord* dc, TEnumCampo field, VectorP<TValCampo>& choices) override;
    void Obten_Campos_Props(TCampos& fields) override;
    void Obten_Campos_Listas(TCampos& fields) override;
    bool AnyadeSubCampos(TCampos& fields, TEnumCampo group) override;
    bool Retorna_Descripcion_Listas(DString& text) override;
    bool Pinta_Descripcion_Listas(IDC& dc, const TRectIG& r) override;
    double GetHeightOnTreeView() override;
    int SetMenuPopup(TVectorComandas& menu, EFlagsContextMenuElemGPS flags, int point) override;
    bool SetMenuRaro(TVectorComandas& menu, const DString& title, const DString& options,
                     bool submenu) const override;
    bool Obten_Estado_Boton(int command, int& state, int& aux, bool& enabled, bool& checked) override;

    TrackCache& Cache() const { return *cache_; }  // for the sources of this room

private:
    std::unique_ptr<TrackCache> cache_;
    std::shared_ptr<const ScreenTransform> screen_;
};
