// Turning ASCII grids and the like into elevation models.
#include "base/TMonitorProc.h"
#include "dem3d/grid/Tdem.h"
#include "dialogs/coordinates/TForm_Proyeccion_Datum.h"
#include "dialogs/coordinates/TFrame_Proyecciones.h"
#include "elements/filetypes/FileNameDialog.h"
#include "elements/filetypes/OpeningErrors.h"
#include "files/folders/SafePaths.h"
#include "files/translations/TIdiomaDef.h"
#include "formats/text/ElevationPoints.h"
#include "mapindex/import/MapImport.h"
#include "settings/TConfig.h"
#include "view/commands/CommandRow.h"
#include "view/commands/Edits.h"
#include "view/files/NewFiles.h"
#include "view/terrain/SlowJob.h"

namespace {

// Gathers what the user decides before the conversion starts; the job then works from it without
// asking again. `datum` is -1 until one is known. The list of files to write comes from
// FilesToMake and is filled by Plan.
struct TDatosImportarDEM : FilesToMake {
    TStringNomFitx source;
    bool needsProjection = false;
    TProyeccion projection;
    int datum = -1;
    CoordinateSystem told;  // beside the source
    bool wholeFolder = false;
};

// The one beside a list of points is of the model that it came from.
bool HasProjectionFile(const TStringNomFitx& grid, TStringNomFitx& file) {
    return !IsElevationPoints(grid) && FindSideFile(grid, "PRJ", file);
}

// Gives an empty system when there is no projection file or it cannot be read, never a half-read
// one. Callers can therefore test the projection with Es_NULL.
CoordinateSystem ToldBeside(const TStringNomFitx& grid) {
    CoordinateSystem told;
    TStringNomFitx file;
    if (DString ignored;
        !HasProjectionFile(grid, file) || !told.projection.Lee_PRJ(file, ignored, told.datum))
        return {};
    // Heights are first taken to be in the unit of the plane: beside a projection in feet they
    // count as feet.
    told.projection.Set_unidad_z(told.projection.Offsets().xyUnit);  // unless the user knows better
    return told;
}

// Of a further file in the folder. Without a projection file its numbers tell that they are degrees, when
// metres were chosen for the first.
CoordinateSystem ToldByFile(const TStringNomFitx& grid, const CoordinateSystem& chosen) {
    // If degrees were chosen for the first file, the numbers need no look: the result is what lies
    // beside this file, or an empty system.
    if (TStringNomFitx file;
        HasProjectionFile(grid, file) || chosen.projection.Get_Proyeccion() == PROY_LatLon)
        return ToldBeside(grid);
    // The import is tried without a projection, just to learn whether one is missing and whether
    // the numbers look like degrees. If either is not so, the empty system leaves the decision to
    // the caller.
    Tdem header;
    bool unknown = false;
    DString ignored;
    return header.Importa_DEM(grid, unknown, ignored, nullptr, nullptr, nullptr) && unknown &&
                   header.IsInDegrees()
               ? CoordinateSystem::Degrees()
               : CoordinateSystem();
}

// Tells whether two grids hold the same heights at the same places. The cheap tests come first:
// size, then two opposite corners, and only then every height.
bool IsSame(const Tdem& a, const Tdem& b) {
    // With cells of 30 m this allows 0.3 m. An exact match cannot be expected, since the corners
    // pass through two conversions.
    constexpr double kSamePlace = 0.01;  // cells
    if (a.columns != b.columns || a.rows != b.rows) return false;
    // Each corner goes from the plane of `a` to a geographic place and from there into the grid of
    // `b`, so the two may use different projections. The last node is at columns - 1 and rows - 1.
    for (const vector2D corner : {vector2D(0, 0), vector2D(a.columns - 1, a.rows - 1)}) {
        TPuntoCoord place;
        vector2D projected;
        if (!a.ToCoord(a.NodePlace(corner.x, corner.y), place) || !b.ToProjected(place, projected) ||
            distancia(b.GridPosition(projected), corner) > kSamePlace)
            return false;
    }
    std::vector<float> row(size_t(a.columns)), other(row.size());
    // NaN is never equal to itself. Without the second test, two identical grids with a NaN at the
    // same node would count as different.
    const auto same = [](float x, float y) { return x == y || (std::isnan(x) && std::isnan(y)); };
    for (int i = 0; i < a.rows; i++) {
        a.ReadRow(i, 0, row), b.ReadRow(i, 0, other);
        if (!std::ranges::equal(row, other, same)) return false;
    }
    return true;
}

// The model that was made of a grid when it was opened before; "" when there is none, or one of them has
// changed since.
TStringNomFitx MadeBefore(const Tdem& grid, TMonitorProc* monitor) {
    const CoordinateSystem told = ToldBeside(grid.nombre);
    TStringNomFitx usual = grid.nombre, old;
    usual.Cambia_Ext("hdr");
    TStringNomFitx name = usual;
    // Tries "grid.hdr", then "grid-2.hdr", "grid-3.hdr" and so on, and stops at the first name
    // that is not found. With "grid-2.hdr" deleted, "grid-3.hdr" is no longer reached.
    for (int n = 2; FindReplaced(name, old); n++) {
        Tdem model, anew;
        DString ignored;
        bool unplaced = false;
        // The header is read first, so that a model of another size is passed over without loading
        // its heights. The source is then imported anew, in the system told beside it and in the
        // model's own. The second finds models whose projection was chosen by hand, which nothing
        // beside the source tells.
        if (model.LeeSinAlturas(name, ignored) && model.columns == grid.columns && model.rows == grid.rows &&
            model.LeeEx(name, ignored, monitor, false, "/nofilter"))
            for (const CoordinateSystem& system : {told, CoordinateSystem{model.projection, model.datum}})
                if (!system.projection.Es_NULL() &&
                    anew.Importa_DEM(grid.nombre, unplaced, ignored, &system.projection, &system.datum,
                                     monitor) &&
                    IsSame(anew, model))
                    return name;
        (name = usual).StrcatNom(DString("-") << n);
    }
    return {};
}

bool Importar_DEM(const TDatosImportarDEM& import, const TStringNomFitx& file, const TStringNomFitx& target,
                  DString& error, TMonitorProc* monitor) {
    // "Reading: "
    if (monitor) monitor->Detail = DString(PtrIdiomaDef->Fendrilo[23014]) << file.nom_fitx_ext();
    Tdem grid;
    bool stillNeeded = false;
    // The first file uses what was already read beside it; each further file in the folder is
    // looked at on its own. For then picks between that, what was told for the first file and what
    // was chosen.
    const CoordinateSystem chosen{import.projection, import.datum},
        told = file.nom_fitx_ext() == import.source.nom_fitx_ext() ? import.told : ToldByFile(file, chosen),
        &system = told.For(import.told, chosen);
    // A system is passed only if the first file lacked one; otherwise null lets each file use its
    // own. The model is written only after the import succeeded.
    return grid.Importa_DEM(file, stillNeeded, error, import.needsProjection ? &system.projection : nullptr,
                            import.needsProjection ? &system.datum : nullptr, monitor) &&
           grid.GravateComo(target, error, monitor, nullptr);
}

bool func_Importar_DEM(TDatosImportarDEM& import, DString& error, TMonitorProc* monitor) {
    const auto convert = [&](const FilesToMake::File& file, DString& why) {
        return Importar_DEM(import, file.source, file.target, why, monitor);
    };
    return import.Make(convert, error, monitor);
}

// `converts`: the heights are written anew, so that they may stand in any unit.
bool AskProjection(TVisor_VarnoGPS& view, TDatosImportarDEM& import, const Tdem& grid, bool converts) {
    constexpr int kWgs84 = 0;
    import.told = ToldBeside(import.source);
    // A projection file only fills in the form, which the user still confirms. Without one,
    // numbers in degrees settle the matter and no form appears. In the remaining case the form
    // starts without a proposal.
    if (TStringNomFitx file; HasProjectionFile(import.source, file)) {
        import.projection = import.told.projection, import.datum = import.told.datum;
    } else if (grid.IsInDegrees()) {
        import.projection.Set_Proyeccion(PROY_LatLon);
        import.datum = kWgs84;
        return true;
    }
    bool join = false, layers = false;
    // "Coordinate system of %s"
    const DString title = WithName(PtrIdiomaDef->Mapas[73], import.source.nom_fitx_sinext());
    TForm_Proyeccion_Datum form;
    form.seen = SeenArea(view);
    form.Frame_Proyecciones1->withAltitudes = converts;
    return form.Ejecuta(import.projection, import.datum, title, grid.plane, true, import.source,
                        import.wholeFolder, join, layers, true, false);
}

// A header set is complete with its projection file, so it stays where it is.
TElementoGPS* OpenWithProjection(TVisor_VarnoGPS& view, TDatosImportarDEM& import, const Tdem& grid) {
    // Writes a projection file beside each header set that has none and then opens the first. A
    // projection file that is already there is kept. The first failure to write ends it, and
    // nothing is opened.
    if (!AskProjection(view, import, grid, false)) return nullptr;
    DString error;
    for (const TStringNomFitx& file :
         import.wholeFolder ? FilesLike(import.source) : std::vector<TStringNomFitx>{import.source})
        if (TStringNomFitx beside; !FindSideFile(file, "PRJ", beside) &&
                                   !Tdem::SaveProjectionBeside(file, import.projection, import.datum, error))
            return view.ShowError(error), nullptr;
    return view.Abre_Archivo(import.source, nullptr, nullptr, OPEN_MakeVisible);
}

void Click_Command_Mapa3D_Importar(CommandCall& call) {
    TDatosImportarDEM import;
    import.source = call.param;
    // A reference into the settings: the assignment below makes the folder of this file the
    // starting point of the next import.
    auto& folder = Config->Directorios.Mapas_Import;
    // "Import elevations"
    if (!*call.param && !Get_Nombre_Archivo(TA_RelievesImportar, import.source, GNA_Abrir,
                                            PtrIdiomaDef->Relieves[99], nullptr, DString(folder.d_str())))
        return;
    folder = import.source.npath().c_str();

    Tdem grid;
    TStringNomFitx madeBefore;
    // A header set is already an elevation model. It is opened in place if all it lacks is a
    // projection, and the call came with a file.
    const bool converts = !import.source.es_extension("HDR");
    const auto look = [&](DString& error, TMonitorProc* monitor) {
        // No system is passed, so this reading also finds out whether one is needed, and
        // AskProjection can use the grid afterwards.
        if (grid.Importa_DEM(import.source, import.needsProjection, error, nullptr, nullptr, monitor)) {
            // An earlier model is looked for only when the call names a file, as when the source
            // is simply to be opened again.
            if (*call.param && converts) madeBefore = MadeBefore(grid, monitor);
            // A stop during the search counts as a failure. Otherwise an empty `madeBefore` would
            // look like "none found", and the user would be asked to save.
            return !TMonitorProc::HayStop(monitor);
        }
        error = WhyNotOpened(import.source, error);
        return false;
    };
    // "Reading: "
    if (!RunSlowJob(DString(PtrIdiomaDef->Fendrilo[23014]) << import.source.nom_fitx_ext(), look)) return;
    if (madeBefore.strlen()) {
        call.made = call.view.Abre_Archivo(madeBefore, nullptr, nullptr, OPEN_MakeVisible);
        return;
    }
    if (*call.param && import.needsProjection && !converts) {
        call.made = OpenWithProjection(call.view, import, grid);
        return;
    }
    TStringNomFitx target = import.source;
    target.Cambia_Ext("hdr");
    target = UnusedName(call.view, target);  // a list of points lies beside its model
    const DString title = *call.param
                              // "Save %s as an elevation model to open it; Cancel leaves it closed"
                              ? WithName(PtrIdiomaDef->Relieves[22621], import.source.nom_fitx_ext())
                              : DString(PtrIdiomaDef->Relieves[100]);  // "Save the elevation model as"
    // The name comes first, then the coordinate system if one is needed. Cancelling either ends
    // the command before any file is written.
    if (!Get_Nombre_Archivo(TA_RelievesCrear, target, GNA_Guardar, title) ||
        (import.needsProjection && !AskProjection(call.view, import, grid, true)))
        return;
    import.files = FilesToMake::Plan(
        import.wholeFolder ? FilesLike(import.source) : std::vector<TStringNomFitx>{import.source}, target);
    // Needs the list that Plan has just made, and has to come before the job, which replaces files
    // without asking.
    AskBeforeReplacing(import);
    const auto convert = [&](DString& error, TMonitorProc* monitor) {
        return func_Importar_DEM(import, error, monitor);
    };
    if (RunSlowJob(PtrIdiomaDef->Relieves[22610], convert))  // "Converting the elevation model"
        call.made = OpenAndTell(call.view, import);
}

}  // namespace

CommandRows ElevationImportCommands() {
    return {{CMD_ImportElevations, TABLE_Desktop, Click_Command_Mapa3D_Importar}};
}
