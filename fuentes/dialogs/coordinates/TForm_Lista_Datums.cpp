/*
 * Shows the datums in a grid and edits them in place. The grid's rows leave out vacant numbers, so
 * a row is turned into a datum number through datums_, which is rebuilt after adding or deleting.
 * Edits go straight into the shared Datums list and set changed_; closing then asks whether to
 * write the list.
 */
#include "dialogs/coordinates/TForm_Lista_Datums.h"

#include "base/DecimalMark.h"
#include "base/TRegistroUsuario.h"
#include "dialogs/FormFields.h"
#include "files/translations/TIdiomaDef.h"
#include "geo/datums/TListaDatums.h"
#include "geo/projections/TProyeccion.h"
#include "settings/TConfig.h"
#include "vcl/lists/StringGrid.h"

namespace {

// The order is that of kColumns and of the grid's columns, and ColumnCount must stay last. A new
// column also needs its case in Cell and in Store, where the default stands for the ECW name.
enum Column {
    Name,
    Radius,
    InverseFlattening,
    DeltaX,
    DeltaY,
    DeltaZ,
    DeviceNumber,
    OtherNames,
    EcwName,
    ColumnCount
};

struct Heading {
    const char* heading;
    int width;
};
// "Name", "Radius(a)", "Device number", "Alternative Names", "ECW name"
constexpr Heading kColumns[ColumnCount] = {{"{G20900}", 185}, {"{G20901}", 75},  {"1/f", 70},
                                           {"Delta X", 50},   {"Delta Y", 50},   {"Delta Z", 50},
                                           {"{G20902}", 60},  {"{G20903}", 100}, {"{G20904}", 100}};

DString Cell(const TDatum& datum, int column) {
    DString text;
    switch (column) {
        case Name:
            return datum.nombre;
        case Radius:
            return WithDecimalMark(text.Dsprintf("%.11g", datum.a));
        case InverseFlattening:
            return WithDecimalMark(text.Dsprintf("%f", datum.inv_f));
        case DeltaX:
            return WithDecimalMark(text.Dsprintf("%lg", datum.dx));
        case DeltaY:
            return WithDecimalMark(text.Dsprintf("%lg", datum.dy));
        case DeltaZ:
            return WithDecimalMark(text.Dsprintf("%lg", datum.dz));
        case DeviceNumber:
            return text << datum.codigo;
        case OtherNames:
            return datum.otherNames;
        default:
            return datum.ecwName;
    }
}

// False: the text is nothing for that column.
bool Store(TDatum& datum, int column, const DString& text) {
    // It bounds the shifts and the device number; 1e9 also lies within the range of a 32-bit
    // integer.
    constexpr double kAny = 1e9;
    const std::optional<double> number = forms::ParseNumber(text);
    // A text that is no number, or one out of range, leaves the field as it was.
    const auto store = [&]<class T>(T& field, double least, double most) {
        const bool good = number && *number >= least && *number <= most;
        if (good) field = static_cast<T>(*number);
        return good;
    };
    switch (column) {
        case Radius:
            // In metres: 6378137 passes, while 6378.137, typed in kilometres, is refused.
            return store(datum.a, 6000000, 7000000);
        case InverseFlattening:
            // The inverse is wanted: 298.257 passes, while the flattening itself, 0.00335, is
            // refused.
            return store(datum.inv_f, 100, 500);
        case DeltaX:
            return store(datum.dx, -kAny, kAny);
        case DeltaY:
            return store(datum.dy, -kAny, kAny);
        case DeltaZ:
            return store(datum.dz, -kAny, kAny);
        case DeviceNumber:
            return store(datum.codigo, -kAny, kAny);
        // The three text columns take what they get; the caller has already refused an empty text.
        default:
            (column == Name ? datum.nombre : column == OtherNames ? datum.otherNames : datum.ecwName) = text;
            return true;
    }
}

// "This datum comes with the program, and can't..."
void TellDelivered() { forms::ShowError(PtrIdiomaDef->DudazUZI[24276]); }

// Datums below FirstUser can be edited only in prototype mode.
bool Editable(int datum) { return datum >= Datums->FirstUser() || (datum >= 0 && Registro.EsModoProto()); }

}  // namespace

void TForm_Lista_Datums::DeclareControls() {
    Find(StringGridDatums, "StringGridDatums");
    DeclareEventVCL(&TForm_Lista_Datums::FormActivate, "TForm_Lista_Datums::FormActivate");
    DeclareEventVCL(&TForm_Lista_Datums::FormCloseQuery, "TForm_Lista_Datums::FormCloseQuery");
    DeclareEventVCL(&TForm_Lista_Datums::BotAnyadirClick, "TForm_Lista_Datums::BotAnyadirClick");
    DeclareEventVCL(&TForm_Lista_Datums::BotEliminarClick, "TForm_Lista_Datums::BotEliminarClick");
    DeclareEventVCL(&TForm_Lista_Datums::StringGridDatumsSetEditText,
                    "TForm_Lista_Datums::StringGridDatumsSetEditText");
}

void TForm_Lista_Datums::FormActivate(TvclObject*) {
    changed_ = false;
    Actu_ListBox();
    StringGridDatums->Options << goEditing;
    for (int column = 0; column < ColumnCount; column++) {
        DString heading = kColumns[column].heading;
        TIdiomaDef::Sustituye_Id_Idioma(heading);
        StringGridDatums->Cells[column][0] = heading;
        constexpr int kPadding = 16;
        // The larger of the designed width and what the heading needs: a heading of 100 pixels
        // asks for 100 * 5 / 4 + 16 = 141.
        StringGridDatums->ColWidths[column] =
            std::max(TRectwxDlg(kColumns[column].width, 0, *this).width,
                     GetTextExtent(heading).x * 5 / 4 + kPadding);  // it is bold
    }
}

// datums_ is filled before the rows are shown, since ShowRow looks each datum up there. With
// datums 1 and 2 of five vacant it holds 0, 3, 4, and row 2 shows datum 3.
void TForm_Lista_Datums::Actu_ListBox() {
    datums_.clear();
    for (int datum = 0; datum < Datums->Numero(); datum++)
        if (!Datums->IsVacant(datum)) datums_.push_back(datum);
    const wxGridUpdateLocker batch(StringGridDatums);
    StringGridDatums->RowCount = static_cast<int>(datums_.size()) + 1;
    for (int row = 1; row < StringGridDatums->RowCount; row++) ShowRow(row);
}

void TForm_Lista_Datums::ShowRow(int row) {
    for (int column = 0; column < ColumnCount; column++)
        StringGridDatums->Cells[column][row] = Cell(Datums->See(DatumOfRow(row)), column);
}

int TForm_Lista_Datums::DatumOfRow(int row) const {
    // Row 0 is the heading, so the first datum stands in row 1.
    return row >= 1 && row <= std::ssize(datums_) ? datums_[row - 1] : -1;
}

// What isn't taken is undone at once.
void TForm_Lista_Datums::StringGridDatumsSetEditText(TvclObject*, int column, int row, DString text) {
    const int number = DatumOfRow(row);
    if (number < 0) return;
    TDatum& datum = *(*Datums)[number];
    if (Editable(number) && text.strlen() && Store(datum, column, text)) {
        datum.Calcula();
        changed_ = true;
    } else {
        wxBell();
    }
    // A refused text gives way to the stored value, and an accepted one takes the format of Cell.
    ShowRow(row);
    if (!Editable(number)) TellDelivered();
}

void TForm_Lista_Datums::BotAnyadirClick(TvclObject*) {
    // An edit still open is ended first, while its row still stands for the same datum.
    StringGridDatums->DisableCellEditControl();
    TDatum& added = *(*Datums)[Datums->Crea_Nuevo(PtrIdiomaDef->Opciones[20905])];  // "New Datum"
    added.Calcula();
    changed_ = true;
    Actu_ListBox();
    StringGridDatums->GoToCell(static_cast<int>(datums_.size()) - 1, Name);
    StringGridDatums->SetFocus();
}

void TForm_Lista_Datums::BotEliminarClick(TvclObject*) {
    StringGridDatums->DisableCellEditControl();
    const int datum = DatumOfRow(StringGridDatums->Row);
    if (datum < 0) return;
    // Datum 0 can't go even in prototype mode, because the settings below fall back to it.
    if (datum == 0 || !Editable(datum)) return TellDelivered();
    // Open data is asked first, so that Vacate isn't tried on a datum it uses. Vacate can still
    // refuse by itself.
    if ((inUse && inUse(datum)) || !Datums->Vacate(datum))
        return forms::ShowError(PtrIdiomaDef->Opciones[20906]);  // "This datum is in use..."
    // Settings that name the deleted datum would otherwise point to a vacant number.
    if (Config->Coordenadas.Datum_Import == datum) Config->Coordenadas.Datum_Import = 0;
    if (DatumExport == datum) DatumExport = 0;
    changed_ = true;
    Actu_ListBox();
}

void TForm_Lista_Datums::FormCloseQuery(TvclObject*, bool& canClose) {
    // Ending an open edit may set changed_, so it comes before the test.
    StringGridDatums->DisableCellEditControl();
    if (!changed_) return;
    const int answer = forms::AskYesNoCancel(PtrIdiomaDef->Opciones[40]);  // "Save it?"
    // No closes without writing, but takes back none of the edits in Datums. Yes closes only if
    // the list could be written, and Cancel keeps the window open.
    canClose = answer == ANSWER_No || (answer == ANSWER_Yes && Datums->Guarda());
    // "... can't be saved"
    if (answer == ANSWER_Yes && !canClose) forms::ShowError(PtrIdiomaDef->Opciones[20907]);
}
