#pragma once
#include <atomic>
#include <functional>

class TConfigRecent;

// What geometry needs of the user's settings, as plain values.
//
// The settings room fills the values when it starts and whenever one changes, and
// sets Guarda. Until then the defaults below hold, so plug-ins and tests need
// nothing. Any thread may read the values.
struct TGeoHooks {
    std::atomic<int> Datum{0};         // the internal datum: the one of every stored point
    std::atomic<int> DatumDisplay{0};  // the datum in which coordinates are shown
    std::atomic<int> Sistema{1};       // EProyeccion in which points are shown
    std::atomic<int> Default_UTM_Zone{30};
    std::atomic<int> Modo_Grados_Min_Seg{2};  // how angles are written, 0 to 4
    std::atomic<int> Precision_Display{0};    // decimals of UTM coordinates
    std::atomic<int> Friction_Inertial_Panning{12};

    // Stores a value of the section "Coordenadas" under its name ("Datum", ...).
    std::function<void(const char* key, int value)> Guarda;
    TConfigRecent* Recent_Datums = nullptr;  // names of the datums chosen last, or none

    // Changes the value here and, when somebody listens, in the settings.
    void Set_Datum(int datum) { Set(Datum, "Datum", datum); }
    void Set_DatumDisplay(int datum) { Set(DatumDisplay, "DatumDisplay", datum); }

private:
    void Set(std::atomic<int>& where, const char* key, int value) {
        where = value;
        if (Guarda) Guarda(key, value);
    }
};

inline TGeoHooks GeoHooks;
