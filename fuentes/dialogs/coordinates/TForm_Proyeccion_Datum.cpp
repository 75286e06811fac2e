/*
 * Shows the edges of a file being imported, proposes a projection and datum for it, and returns
 * the user's choice together with the folder options. Ejecuta keeps a projection that the file
 * brought; otherwise it guesses from the edges whether they are degrees, or leaves a plane system
 * to ProposePlane. The embedded frame then edits projection_, and OK reads the datum. The three
 * boxes form a chain, in which each is offered only while the one before it is ticked.
 */
#include "dialogs/coordinates/TForm_Proyeccion_Datum.h"

#include "base/DecimalMark.h"
#include "dialogs/coordinates/TFrame_Proyecciones.h"
#include "files/translations/TIdiomaDef.h"
#include "geo/plane/TRectIGd.h"
#include "geo/positions/Distances.h"
#include "settings/TConfig.h"
#include "vcl/controls/Buttons.h"
#include "vcl/controls/TextControls.h"

namespace {

// A view this wide or wider tells no zone, and half of it is how far from the view's centre the
// last import's projection may put the file.
constexpr double kZoneMetres = 500000;

// A hidden box is cleared too, so that Ejecuta can't return a tick that the user no longer sees.
void Offer(TCheckBox& box, bool offered) {
    box.Visible = offered;
    if (!offered) box.Checked = false;
}

// The end of a long path, as a caption shows it.
DString ShortFolder(const DString& folder) {
    constexpr size_t kLongest = 40;
    wxString text = folder;
    // A path of 50 characters becomes the three dots and its last 40.
    if (text.size() > kLongest) text = "..." + text.Right(kLongest);
    // Otherwise an ampersand in a folder's name would be taken as the mark of a shortcut key.
    return wxControl::EscapeMnemonics(text);
}

// Only the size of the numbers is tested: edges of -9.5 to 4.3 and 35 to 44 pass, an easting of
// 430000 doesn't.
bool CouldBeDegrees(const TRectIGd& edges) {
    constexpr double kMostEast = 181, kMostNorth = 91;  // with the outer half of a cell
    return std::max(std::abs(edges.left), std::abs(edges.right)) <= kMostEast &&
           std::max(std::abs(edges.top), std::abs(edges.bottom)) <= kMostNorth;
}

// About a metre, in degrees.
void ShowEdge(TEdit& edit, double edge, bool degrees) {
    edit.Text = WithDecimalMark(DString().Dsprintf(degrees ? "%.5f" : "%.1f", edge));
}

}  // namespace

void TForm_Proyeccion_Datum::DeclareControls() {
    Find(LabelInfoProyeccion, "LabelInfoProyeccion");
    Find(EditTop, "EditTop");
    Find(EditRight, "EditRight");
    Find(EditLeft, "EditLeft");
    Find(EditBottom, "EditBottom");
    Find(CheckBoxImportWholeDir, "CheckBoxImportWholeDir");
    Find(CheckBoxAllFilesInOne, "CheckBoxAllFilesInOne");
    Find(CheckBoxCreateLayerForFile, "CheckBoxCreateLayerForFile");
    DeclareEventVCL(&TForm_Proyeccion_Datum::BotOkClick, "TForm_Proyeccion_Datum::BotOkClick");
    DeclareEventVCL(&TForm_Proyeccion_Datum::CheckBoxImportWholeDirClick,
                    "TForm_Proyeccion_Datum::CheckBoxImportWholeDirClick");
    DeclareEventVCL(&TForm_Proyeccion_Datum::CheckBoxAllFilesInOneClick,
                    "TForm_Proyeccion_Datum::CheckBoxAllFilesInOneClick");
    Embed(Frame_Proyecciones1, "Frame_Proyecciones1");
}

bool TForm_Proyeccion_Datum::Ejecuta(TProyeccion& projection, int& datum, const char* title,
                                     const TRectIGd& edges, bool multiFile, const TStringNomFitx& file,
                                     bool& wholeFolder, bool& allInOne, bool& layerPerFile,
                                     bool offerWholeFolder, bool allowAllInOne) {
    Caption = title;
    const bool degrees = CouldBeDegrees(edges);
    ShowEdge(*EditLeft, edges.left, degrees);
    ShowEdge(*EditRight, edges.right, degrees);
    ShowEdge(*EditTop, edges.top, degrees);
    ShowEdge(*EditBottom, edges.bottom, degrees);
    projection_ = projection;
    const bool measured = edges.left || edges.right || edges.top || edges.bottom;  // a table isn't
    GetVCL_control<TControl>("LabelExtension")->Visible = measured;
    // "This projection and datum were read from..."
    if (measured && datum >= 0 && !projection.Es_NULL())
        LabelInfoProyeccion->Caption = PtrIdiomaDef->Mapas[20790];
    // Edges that are all 0 also look like degrees, so a width is asked for as well. A measured
    // file without width goes on to ProposePlane.
    if (projection_.Es_NULL() && degrees && edges.left != edges.right) {
        projection_.Set_Proyeccion(PROY_LatLon);
        projection_.SetUnidadMetros(false);
    } else if (projection_.Es_NULL() && measured) {
        ProposePlane(edges);
    }
    // A datum that belongs to the projection goes before that of the last import, but both give
    // way to one that the caller passed.
    const int proposed = OwnDatum(projection_).value_or(Config->Coordenadas.Datum_Import);
    if (SeesZone()) Frame_Proyecciones1->place = seen;
    Frame_Proyecciones1->Init(projection_, datum < 0 ? proposed : datum, true);

    const DString folder = file.npath();
    CheckBoxImportWholeDir->Caption =
        DString().Dsprintf(PtrIdiomaDef->Mapas[86], ShortFolder(folder).c_str());  // "Import all files of %s"
    Offer(*CheckBoxImportWholeDir, offerWholeFolder && folder.strlen());
    canJoin_ = multiFile && allowAllInOne;
    // Run once by hand, it brings the two dependent boxes in line with the first before the window
    // shows.
    CheckBoxImportWholeDirClick(this);

    if (!Ask()) return false;
    projection = projection_;
    projection.ShiftToNewerOrigin(edges.Centro());
    // What a file told, or a projection brought along, says nothing of the next one.
    if (datum != datum_ && !OwnDatum(projection)) Config->Coordenadas.Datum_Import = datum_;
    // This has to follow the test above, which compares the datum passed in with the chosen one.
    datum = datum_;
    wholeFolder = CheckBoxImportWholeDir->Checked;
    allInOne = CheckBoxAllFilesInOne->Checked;
    layerPerFile = CheckBoxCreateLayerForFile->Checked;
    return true;
}

bool TForm_Proyeccion_Datum::SeesZone() const {
    // An unfilled view, or one with a negative width, tells no zone either.
    return seen.filled && seen.Ancho() >= 0 && seen.Ancho() < kZoneMetres;
}

// That of the last import, unless it takes the file away from where the user looks; else UTM in the zone that
// he looks at, or that he used last.
void TForm_Proyeccion_Datum::ProposePlane(const TRectIGd& edges) {
    constexpr double kNorthernmost = 9330000;  // at 84 degrees
    constexpr int kInternalDatum = -1;
    const bool seesZone = SeesZone();
    DString ignored;
    TPuntoCoord place;
    // The last projection is read into projection_ itself, so if it fits, it already is the
    // proposal.
    const bool known = projection_.Lee_IMP(Config->Coordenadas.Default_Projection, ignored);
    // The shift to the newer origin is tried on a copy; Ejecuta applies it to the final choice
    // after OK.
    TProyeccion usual = projection_;
    usual.ShiftToNewerOrigin(edges.Centro());
    // The file's centre must convert to a position and, if the view tells a zone, lie less than
    // 250 km from the view's centre. One 300 km away makes the proposal fall back to UTM.
    const bool fits = known && usual.Get_Proyeccion() != PROY_LatLon &&
                      usual.Get_Proyeccion() != PROY_Automatic &&
                      usual.Proyeccion_a_Coords(edges.Centro(), place, kInternalDatum) &&
                      (!seesZone || Distancia(place, seen.Centro()) < kZoneMetres / 2);
    if (!fits) {
        projection_.Set_Proyeccion(PROY_UTM);
        if (seesZone) projection_.SetZonaOptima(seen.Centro());
    }
    // Northern UTM northings end at about 9330 km, while southern ones count down from 10000 km at
    // the equator. A file whose bottom edge is at 9500000 thus lies some 500 km south of the
    // equator.
    if (projection_.Get_Proyeccion() == PROY_UTM && edges.bottom > kNorthernmost) {
        TZona zone = projection_.Get_Zona_UTM();
        zone.Set_Letra_NS('S');
        projection_.Set_Zona_UTM(zone);
    }
}

void TForm_Proyeccion_Datum::BotOkClick(TvclObject*) {
    if (Frame_Proyecciones1->Lee(datum_)) Finish();
}

void TForm_Proyeccion_Datum::CheckBoxImportWholeDirClick(TvclObject*) {
    // Clearing the folder box clears this one, and through the next call the third as well.
    Offer(*CheckBoxAllFilesInOne, canJoin_ && CheckBoxImportWholeDir->Checked);
    CheckBoxAllFilesInOneClick(this);
}

void TForm_Proyeccion_Datum::CheckBoxAllFilesInOneClick(TvclObject*) {
    Offer(*CheckBoxCreateLayerForFile, CheckBoxAllFilesInOne->Checked);
}
