#include "tools/PackData/PackData.h"

// The picture of the whole Earth, NASA's, from a package of the system.
static const Packer kPacker("WorldMap", {}, [](Packing& p) {
    p.Write("symbols/internal/world.jpg", p.Read("/usr/share/xplanet/images/earth.jpg"));
});
