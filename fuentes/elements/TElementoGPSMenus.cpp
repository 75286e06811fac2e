// What every element adds to a menu.
#include "elements/TElementoGPS.h"

bool TElementoGPS::SetMenuRaro(TVectorComandas&, const DString&, const DString&, bool) const { return false; }
