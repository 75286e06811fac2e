#pragma once
#include <vector>

#include "base/TStringNomFitx.h"
#include "base/TTemps.h"
#include "tracks/contest/Optimiser.h"

// What a contest route is worth. Metres; -1: its kind has no such figure.
struct ContestScore {
    DString message;            // why it scores nothing; else empty
    double route_distance = 0;  // of a free distance
    double scored_distance = 0;
    double points = 0;  // the scored distance times the factor of its kind
    double polygon_length = 0, closing_gap = 0, gap_ratio = 0;
    std::vector<double> legs;  // of the closed figure
    bool gap_too_large = false;
};

// The claim of one flight for an online distance contest: its pilot, its best route and the score, as a text
// for the contest or for the user. It owns neither the track nor the route. See docs/flight-files.md.
class TDatosOLC {
public:
    enum RuleSet : int {
        kBestOfThree = 0,   // a triangle of either kind, or the free distance over five points
        kFreeDistance = 1,  // over six points
        kFixedGap = 2,      // lower factors; a figure must close within 3 km, and then counts in full
    };

    TDatosOLC() { track_points.fill(-1); }
    explicit TDatosOLC(TRuta& to_read) : TDatosOLC() { route = &to_read; }

    TVolGPS* track = nullptr;
    TRuta* route = nullptr;

    DString first_names, surname;
    TTemps birth_date;
    DString glider_type, glider_id, contest_class, site, region;
    int ft_value = 109538, glider_index = 100, aircraft_number = 1;
    TStringNomFitx igc_file;
    TTempsUTC first_fix, start, finish, last_fix;

    ETrackRutaOLC kind = OLC_FlatTriangle;
    int rule_set = kBestOfThree;
    ContestPoints track_points;
    ContestScore score;

    // ---- Scoring (TDatosOLC.cpp) ----
    // the route becomes its declared task, if any
    void Init(TVolGPS& track, TRuta& route, TVolGPS* = nullptr);
    void Calcula_Ruta(int kind, int, TMonitorProc& monitor, bool = false);
    void Calcula_Mejor_Ruta(int rule_set, TMonitorProc& monitor);
    DString Nom_Tipo_Ruta() const;
    void Guarda_a_IGC(TVolGPS& flight) const;  // the pilot's data, and the route as its task

    // ---- Texts and files (ClaimTexts.cpp) ----
    int Obten_String_OLC(DString& claim, bool = false) const;  // one line, encoded
    static void Codifica_String(DString& text);
    bool Guarda_OLC(const TStringNomFitx& file, DString& error) const;  // the claim, then the flight as IGC
    bool Lee_OLC(const TStringNomFitx& file, DString& error);           // only the route
    int Obten_String_Descripcion_Ruta(DString& text) const;             // 0: the text tells why there is none

private:
    void NameWaypoints();
    void MeasureRoute();
    void MeasurePolygon(int corners);
    void ScorePolygon();
    TTempsUTC TimeAtWaypoint(int i) const;  // empty: it is no point of the track
};
