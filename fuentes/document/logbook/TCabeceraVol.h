#pragma once
#include <vector>

#include "elements/lifetime/RefElemento.h"
#include "tracks/TPuntVol.h"

class TBasedatosLogbook;
class TFicheroZKV;
class TItemXML;
class TVolGPS;
struct TIndexElemRect;

// What the log book keeps of a flight. Metres, m/s and seconds.
struct FlightSummary {
    int id = 0, counter = 0;
    int data_position = 0, data_size = 0;  // in the book's file
    TTempsLocal take_off, entered;
    TDifTemps duration, second_duration;
    TPuntoCoord take_off_point{TPuntoGrados(0, 0)};
    DString site, description, title, url;
    DString pilot, second_crew_member, aircraft, registration, mobile;
    int altitude_to_end = 0, altitude_range = 0, total_climb = 0, gain_over_start = 0;
    int highest_altitude = 0, lowest_altitude = 0;
    double highest_climb_rate = 0, highest_sink_rate = 0, highest_speed = 0, average_speed = 0;
    double straight_distance = 0, distance = 0, contest_distance = 0, contest_score = 0;
    double average_heart_rate = 0, average_wheel_speed = 0, average_cadence = 0;
    bool editable = false;  // it wasn't recorded, but typed
};

// One flight of the log book: its figures, and its contest route as a short line on the map.
//
// While a track is attached, that answers for fields and menus. Main thread only. See docs/flight-files.md.
class TCabeceraVol : public TElementoGPS, public FlightSummary {
public:
    using TPuntVolZ = TPuntVol;  // without a parent
    static constexpr int kListVersion = 3;
    static constexpr double kUnrecordedDuration = 300;

    explicit TCabeceraVol(TElementoGPS* book) : TElementoGPS(OBJ_LogBookFlight, book) {}

    std::vector<TPuntVolZ> route;
    RefElemento attached;    // set by who opens its track
    TVolGPS* Track() const;  // null: none is open

    bool operator<(const TCabeceraVol& other) const { return take_off < other.take_off; }
    bool operator==(const TCabeceraVol& other) const { return id == other.id; }

    // ---- Filling and naming (TCabeceraVol.cpp). A negative id leaves its own ----
    void Rellenate(TVolGPS& track, int id, const char* mobile, const TTempsLocal* date);  // both may be null
    void Rellenate_Vacio(int id);
    void Leer_Datos_Index(const TIndexElemRect& entry);
    static void Crea_Vuelo_Vacio(TVolGPS& track);
    void Modifica_Nombre_Vuelo(TVolGPS& track, const TStringNomFitx& book) const;  // "FBK:book|id"
    bool Pertenece_Vuelo(const TVolGPS& track) const;                              // their times overlap
    int Pos_Siguiente() const { return data_position + data_size; }
    DString GetTitul();

    // ---- On the map ----
    void Pinta(IDCcoord& dc, bool selected) const;
    bool Localiza_Vuelo(const IDCcoord& dc, int tolerance, const TPointIG& pixel) const;
    bool Incre_Extremos(TRectCoord& r) override;

    // ---- As an element ----
    void Nom__Elemento(DString& text) override { take_off.A_Str_aaaa_mm_dd(text); }
    TDibIG* GetIcon(int& index, TStringNomFitx& file) override;
    int Dragable(int kind, int) override;
    int PuedeCopiarCortarPegarBorrar() override { return Track() != nullptr; }
    int SetMenuPopup(TVectorComandas& menu, EFlagsContextMenuElemGPS flags, int index) override;

    // ---- Fields (FlightFields.cpp) ----
    void Obten_Campos_Props(TCampos& fields) override;
    bool Retorna_Val_Campo_Global2(TEnumCampo field, TValCampo& value, TParamsRetValCampo& p) override;
    bool Campo_Global_Editable(TEnumCampo field) const override;
    bool Modifica_Campo_Global2(TEnumCampo field, TValCampo& value, DString& error) override;
    double Figure(TEnumCampo field) const;  // as it keeps it; 0: no such
    void TakeFigures(TVolGPS& track);
    // these two append
    void Obten_Str_Vuelo_Num(DString& text, const TCampos& fields, const char* separator);
    void Hint_Vuelo(DString& text, const TCampos& fields) { Obten_Str_Vuelo_Num(text, fields, " "); }

    // ---- Records (BookFiles.cpp) ----
    void Guardar_Datos(TFicheroZKV& file) const;
    bool Leer_Datos(TFicheroZKV& file, int version);  // false: the file ends early
    bool Guardar_Datos(TBasedatosLogbook*, DString&) const { return false; }
    void Leer_Datos(TBasedatosLogbook*) {}
    void Genera_IGC_Reducido(DString& text, int = 0);  // the route as B records
    void Lee_IGC_Reducido(const DString& text);
    void Guarda_GPX(TItemXML& trk) const;
    bool Lee_GPX(const TItemXML& trk, DString&);

private:
    void FindContestRoute(TVolGPS& track);
};
