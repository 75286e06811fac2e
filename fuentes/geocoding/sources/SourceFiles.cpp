/*
 * Opens the tables and shapefiles that an index is made from, and hands out their cells, their
 * shapes and the table row of a shape. SourceShapes owns the loaded map, and the shapes it returns
 * live in that map.
 */
#include "geocoding/sources/SourceFiles.h"

#include "base/TMonitorProc.h"
#include "files/folders/SafePaths.h"
#include "files/translations/TIdiomaDef.h"
#include "formats/dbf/TDatosShapeDBF.h"
#include "formats/dbf/TShapesDBFParser.h"
#include "maps/element/TMapa.h"
#include "vectormaps/TMapaVectorial.h"

namespace {
constexpr int kEightBitPage = 1;
}

TStringNomFitx SourceFile(const TStringNomFitx& folder, const char* name) {
    TStringNomFitx file = name;
    file.Set_Path(folder);
    // The name goes in as a copy because the same object takes the result. A missing file shows
    // only when the caller opens it.
    FindInAnyCase(TStringNomFitx(file), file);
    return file;
}

bool SourceTable::Open(const TStringNomFitx& name, int codepage) {
    DString error;
    table_.codepage = codepage ? codepage : kEightBitPage;
    return table_.Abre(name, error, false);
}

DString SourceTable::Cell(int row, const char* column, const char* failure) {
    const int number = table_.GetNumCampo(column);
    if (number < 0)
        throw std::runtime_error((DString(failure) << ": " << column << ", " << table_.Name()).c_str());
    DString text;
    table_.GetValorCampo(row, number, text);
    return text;
}

long long SourceTable::Number(int row, const char* column) {
    return Cell(row, column, "Error Obteniento Int64").atoi64();
}

DString SourceTable::Text(int row, const char* column) {
    return Cell(row, column, "Error Obteniento String");
}

// Defined here because the unique_ptr needs the complete TMapa to delete it.
SourceShapes::SourceShapes() = default;
SourceShapes::~SourceShapes() = default;

bool SourceShapes::Open(const TStringNomFitx& name, int codepage, TMonitorProc& monitor, DString& error) {
    // Set again only in the last step, so after a failed Open the Count is 0.
    vectors_ = nullptr;
    map_ = std::make_unique<TMapa>();
    TMonitorProcHijo reading(&monitor, 0);
    if (!map_->Lee(name, error, &reading)) return false;
    // A map without shapes has no extent, and its load ends with this text.
    // "Cancelled by the user"
    if (!map_->Crea__TDib(error, false, &reading, nullptr) && error != PtrIdiomaDef->Menu[280]) return false;
    error = "";
    TMapaVectorial* vectors = map_->GetMapaVectorialEd();
    if (!vectors) return error << name, false;

    TStringNomFitx attributes = name;
    attributes.Cambia_Ext("DBF");
    // The table is looked for beside the named file first, then beside the one that the loaded map
    // names.
    if (!FindSideFile(name, "dbf", attributes)) FindSideFile(vectors->nombre, "dbf", attributes);
    if (!table.Open(attributes, codepage))
        return error.Dsprintf(PtrIdiomaDef->DudazUZI[50], attributes.c_str()), false;  // "File not found: %s"
    if (!vectors->features.dbf && !vectors->Abre_DBF(attributes, &reading, error, false)) return false;
    // The map may have read its texts in another code page, so they are made again in the one
    // asked for. With 0 the map keeps its own.
    if (TShapesDBFParser* own = vectors->features.dbf.get(); own && codepage && own->codepage != codepage) {
        own->codepage = own->table->codepage = codepage;
        vectors->Actu_Atrubutos_DBF(&reading);
    }
    vectors_ = vectors;
    return true;
}

int SourceShapes::Count() const { return vectors_ ? vectors_->Numero() : 0; }

// Needs a successful Open and an index below Count().
TPolilineaCoords& SourceShapes::Shape(int i) const { return vectors_->features[i]; }

// The row recorded with the shape wins. Without one, rows are taken to be in the order of the
// shapes.
int SourceShapes::Row(int shape) const {
    const TDatosShapeDBF* row = Shape(shape).datos_dbf.get();
    return row && row->record >= 0 ? row->record : shape;
}
