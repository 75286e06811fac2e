/*
 * Fills the area tree from polygon maps that lie beside the road map. CreateAdministrativeTree
 * splits the list of names and levels, and ReadAreas turns the shapes of each map into areas, with
 * ids and parents from their routing fields. GetSMInformation comes last, because it looks up
 * areas that must have been added by then.
 */
#include "geocoding/sources/TIndiceGeoCodesMPVFCreatorCM.h"

#include "base/TMonitorProc.h"
#include "files/Warning_VarnoGPS.h"
#include "files/folders/TFitxUtils.h"
#include "files/translations/TIdiomaDef.h"
#include "geocoding/sources/SourceFiles.h"
#include "vectormaps/TMapaVectorial.h"

using Creator = TIndiceGeoCodesMPVFCreatorCM;

namespace {

// False: there is no such map.
bool OpenMap(SourceShapes& shapes, const TStringNomFitx& file, int codepage, TMonitorProc& monitor) {
    // A missing map is left to the caller to judge, while one that exists but can't be read
    // throws.
    if (!TFitxUtils::Verifica_Existencia_Archivo(file)) return false;
    if (DString error; !shapes.Open(file, codepage, monitor, error)) throw std::runtime_error(error.c_str());
    return true;
}

}  // namespace

bool Creator::CreateAdministrativeTree(TMonitorProc& monitor, TMapaVectorial* map) {
    if (!administrativeTree.strlen()) return true;
    if (!map) return false;
    monitor.Detail = PtrIdiomaDef->Fendrilo[0];  // "Making the tree of areas"
    const auto beside = [&](const DString& name) {
        return SourceFile(map->nombre.npath(), DString(name) << ".imp");
    };
    VectorS<DString> items;
    administrativeTree.Separa_En_Palabras(",", items, -1, true);
    // The maps are read in the order listed, so the areas of "land|0" are added before those of
    // "towns|8" name them as parents.
    for (const DString& item : items) {
        VectorS<DString> parts;
        item.Separa_En_Palabras("|", parts, -1, true);
        if (parts.Numero() != 2) {
            Warning_VarnoGPS(kSourceWarning, DString("Incorrect administrative map definition ") << item, 1);
            return false;
        }
        if (!ReadAreas(beside(parts[0]), parts[1].atoi(), monitor)) return false;
    }
    if (cityCenter.strlen()) GetSMInformation(beside(cityCenter), monitor);
    return true;
}

bool Creator::ReadAreas(const TStringNomFitx& file, int level, TMonitorProc& monitor) {
    constexpr int kMissingMap = 2;  // the kind of warning
    SourceShapes shapes;
    if (!OpenMap(shapes, file, sourceCodepage_, monitor)) {
        // "File not found: %s"
        Warning_VarnoGPS(kSourceWarning, DString().Dsprintf(PtrIdiomaDef->DudazUZI[50], file.c_str()),
                         kMissingMap);
        return false;
    }
    for (int i = 0; i < shapes.Count(); i++) {
        const TPolilineaCoords& shape = shapes.Shape(i);
        // Both ids come from ext_routing, so a shape without it can't be placed in the tree.
        if (!shape.ext_routing) continue;
        AreaDescription area;
        area.name = shape.nombre;
        area.id = shape.ext_routing->left_area_id;
        area.code << area.id;
        area.level = level;
        area.SetOutline(shape);
        // The cast passes the parent as an id. Anyade_Area also takes a path of codes instead.
        Anyade_Area(area, static_cast<long long>(shape.ext_routing->right_area_id));
    }
    return true;
}

void Creator::GetSMInformation(const TStringNomFitx& file, TMonitorProc& monitor) {
    SourceShapes centres;
    // The result isn't needed: without the map, Count is 0 and the loop does nothing.
    OpenMap(centres, file, sourceCodepage_, monitor);
    for (int i = 0; i < centres.Count(); i++)
        if (const TExtRoutingInfo* centre = centres.Shape(i).ext_routing.get())
            if (TAreaAdmin_CRT* area = Busca_Area_Id64_f9(centre->left_area_id, addressindex::DeepestLevel))
                AddPostcode(*area, centre->left_postcode);
}
