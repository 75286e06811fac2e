#pragma once
#include <optional>

#include "geo/datums/DatumShift.h"
#include "geo/math/Vector3D.h"
#include "plugins/Include_DLL_PlugInMapas.h"

class TCjtoPolilineasCoords;
class TProyeccion;

// Turns what a plug-in delivers of a vector map into layers and features of a set. The set and the
// projection of the file's coordinates must outlive it.
class FeatureReceiver : public TReadVectorMapPlugIn {
public:
    FeatureReceiver(TCjtoPolilineasCoords& set, const TProyeccion& projection, int datum);
    FeatureReceiver(const FeatureReceiver&) = delete;

private:
    int AddLayer(const TLineAttributesPlugIn& record);
    int AddLine(const TLineAttributesPlugIn& record);
    int AddPoint(int line, const TVectorPointPlugIn& record, bool last);
    int AddIsland(int line);
    void EndLine(int line);

    TCjtoPolilineasCoords& set_;
    const TProyeccion& projection_;
    const int datum_;
    const DatumShift toInternal_;
    std::optional<vector3D> previous_;  // in this ring
    bool flat_ = false;                 // the element has no altitudes
};
