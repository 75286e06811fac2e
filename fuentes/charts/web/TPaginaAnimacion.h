#pragma once
#include <string>
#include <vector>

#include "base/TStringNomFitx.h"
#include "geo/plane/TPointIG.h"

struct TPuntAnimacioWeb {
    TPointIG pixel;  // of the page's picture
    double time;     // local, in seconds since 1970
};

// One track of a replay page.
struct TVolAnimacioWeb {
    DString pilot;
    TStringNomFitx icon;                        // empty: that of the moving map
    std::vector<TPuntAnimacioWeb> points = {};  // in the order of time

    TPointIG Calcula_Posicion_Tiempo(double time) const;  // (-1, -1) before its start and after its end
};

// A web page that replays tracks over a picture of the map. Those of different days start together, and the
// page shows the time since then. It needs only the files beside it, which it names without their folder. Its
// fixed text is symbols/web/replay.html of the program's data.
class TPaginaAnimacion {
public:
    void Imagen_JPEG(const TStringNomFitx& picture) { picture_ = picture.nom_fitx_ext(); }
    void Anyade_Vuelo(TVolAnimacioWeb flight) { flights_.push_back(std::move(flight)); }
    bool Create(const TStringNomFitx& page, DString& error);  // with the icons and buttons

private:
    bool Calcula_Tiempos_IniFin();
    double TimeOfSample(int sample) const;
    std::string Sprites(const TStringNomFitx& page) const;
    std::string TrackVariables() const;
    std::string Rellena_Posiciones(size_t flight) const;

    std::vector<TVolAnimacioWeb> flights_;
    DString picture_;
    double start_ = 0, end_ = 0;
    long long interval_ = 10;  // seconds between two samples
    int samples_ = 0;
    bool hasClock_ = true;  // false: flights of other times start together
};
