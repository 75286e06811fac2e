/*
 * Gives track tests their geometry, their sample tracks and a fixture with fresh settings. At
 * turns metres into positions and Point adds a time and an altitude; FillStraight builds a regular
 * track from these and Wanderer an irregular one that its seed makes repeatable. The fixture's
 * helpers read and edit fields of an element and write a track's layout as a short text to
 * compare.
 */
#pragma once
#include <gmock/gmock.h>

#include <random>

#include "elements/fields/TValCampo.h"
#include "geo/positions/Distances.h"
#include "settings/TConfig.h"
#include "support/WithProjections.h"
#include "tracks/TVolGPS.h"

constexpr double kNoon = 1700049600;  // 15 November 2023, 12:00 UTC
constexpr double kMetresPerDegree = 6371000 * M_PI / 180;

// So many metres east and north of 41° N 3° E.
inline TPuntoCoord At(double east, double north) {
    // The cosine is fixed at 41°, so equal east values share a meridian whatever their north; 1000
    // m east is about 0.0119° of longitude.
    const double lat = 41 + north / kMetresPerDegree;
    return TPuntoCoord(TPuntoGrados(3 + east / kMetresPerDegree / std::cos(41 * M_PI / 180), lat));
}

inline TPuntVol Point(const TPuntoCoord& place, double seconds, float altitude = 100) {
    TPuntVol point;
    point.Coord = place;
    point.Temps = kNoon + seconds;
    point.SetAlturaGPS(altitude);
    return point;
}

// Due north, with a point every `step` metres and ten seconds.
inline void FillStraight(TVolGPS& track, int count, double step = 100, double start = 0,
                         double start_time = 0) {
    // The points go straight into puntos, behind any already there, so the derived values are
    // worked out afterwards in one go.
    for (int i = 0; i < count; i++) track.puntos.Anyade(Point(At(0, start + i * step), start_time + 10 * i));
    track.RecalculateTodo();
}

// A wandering way with stops, pauses, sections, sensors and a few points without a fix.
class Wanderer {
public:
    explicit Wanderer(unsigned seed, bool flawless = false) : random_(seed), flawless_(flawless) {}

    TPuntVol Next() {
        heading_ += Between(-0.4, 0.4);
        // Switches between moving and resting about once in 60 points; a flawless way never rests.
        if (Chance(60)) resting_ = !resting_ && !flawless_;
        const double step = resting_ ? Between(0, 0.2) : Between(5, 25);
        east_ += step * std::sin(heading_), north_ += step * std::cos(heading_);
        altitude_ += float(Between(-2, 2));
        TPuntVol point = Point(At(east_, north_), time_ += Between(2, 6), altitude_);
        point.SetHRMPulso(int(Between(90, 170)));
        if (flawless_) return point;
        if (Chance(150)) point.Estado.joined = false;
        if (Chance(200)) point.CreateSectionData().Color = uint32_t(random_() & 0xFFFFFF);
        if (Chance(100)) point.Estado.valid_fix = false;
        // Only the point loses its place: east_ and north_ are kept, so the next one continues the
        // way.
        if (Chance(300)) point.Coord = TPuntoCoord();
        return point;
    }
    void Fill(TVolGPS& track, int count) {
        for (int i = 0; i < count; i++) track.puntos.Anyade(Next());
        track.RecalculateTodo();
    }
    double Between(double low, double high) { return std::uniform_real_distribution(low, high)(random_); }
    // Gives 0 to end - 1, so end must not be 0.
    int Below(int end) { return int(random_() % unsigned(end)); }

private:
    bool Chance(int one_in) { return Below(one_in) == 0; }

    std::mt19937 random_;
    bool flawless_, resting_ = false;
    double east_ = 0, north_ = 0, heading_ = 1, time_ = 0;
    float altitude_ = 500;
};

// A track, with the program's texts, projections and default settings.
class WithTracks : public WithProjections {
protected:
    WithTracks() { ResetSettings(); }
    ~WithTracks() override { ResetSettings(); }

    static void ResetSettings() {
        // Config is shared by the tests; replacing it before and after each one keeps a changed
        // setting from reaching the next. Pointers into the old one are dead afterwards.
        delete Config;
        Config = new TConfig;
    }
    static TValCampo Field(TElementoGPS& e, TEnumCampo field) {
        TValCampo value;
        EXPECT_TRUE(e.Retorna_Val_Campo_Global1(field, value, true, false)) << field;
        return value;
    }
    static std::string Text(TElementoGPS& e, TEnumCampo field) { return Field(e, field).texto.c_str(); }
    static bool Edit(TElementoGPS& e, TEnumCampo field, double number, const char* text = "") {
        TValCampo value(number, text, nullptr);
        DString error;
        return e.Modifica_Campo_Global2(field, value, error);
    }
    // Each point as its hundreds of metres north, with "|" before a break and "S" before a section.
    static std::string Shape(const TVolGPS& t) {
        std::string shape;
        for (const TPuntVol& point : t.puntos) {
            const bool first = shape.empty();
            // The first point gets no separator, even when it isn't joined. Points at 0 and 100 m,
            // then a break and a section at 200 m, give "0 1|S2".
            shape += first ? "" : point.Estado.joined ? " " : "|";
            shape += point.DatosTramo() ? "S" : "";
            shape += std::to_string(std::lround((point.Coord.Lat() - 41) * kMetresPerDegree / 100));
        }
        return shape;
    }

    TVolGPS track;
};
