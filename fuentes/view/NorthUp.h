#pragma once
#include <array>

#include "elements/lifetime/RefElemento.h"
#include "geo/positions/TRectCoord.h"

class TMapa;
class TProyeccion;
class TVisor_VarnoGPS;

// In which the view shows it as the main map. Degrees would stretch it, and slant a picture that lies turned
// in them.
const TProyeccion& ProjectionInView(TMapa& map);

// Keeps north up, wherever one looks.
//
// The view has the projection of the main map, in which far places lie on their side. When it goes there the
// open map in front becomes the main one, and the former takes over again when the view is back on it, or
// beside it with nothing but a backdrop below. Where no map is open the view turns to Mercator. Across the
// 180th meridian, where world maps end, it turns to a projection that goes on there. What the user himself
// made the main map stays so until the view moves. Main thread only.
class NorthUp {
public:
    explicit NorthUp(TVisor_VarnoGPS& view) : view_(view) {}

    void GoTo(const TRectCoord& area);  // before the view is fitted to it
    void Look();                        // before each paint
    void Chosen(TMapa& map);
    void Forget();           // what stood in for what, when a workspace brings its own main map
    TMapa* MainMap() const;  // the user's, also while another one takes its place; may be null

private:
    using Places = std::array<TPuntoCoord, 3>;  // the middle of what is seen, its west and its east end

    TMapa* Home() const;
    void Check(const Places& seen);
    void Take(TMapa* map, const TProyeccion* acrossDateLine = nullptr);  // null: none, and Mercator

    TVisor_VarnoGPS& view_;
    RefElemento home_, chosen_;
    TPuntoCoord chosenAt_;
    bool withoutMap_ = false, acrossDateLine_ = false;  // the projection in use is no map's
};
