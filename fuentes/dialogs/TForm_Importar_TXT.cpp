/*
 * Lets the user say what each column of a text table holds, beside a preview of its first lines,
 * and then asks for the coordinate system. AskForTable runs the two dialogs in turn. Within the
 * form everything goes through schema_: Marca_Separadores copies its separators to the check
 * boxes, Actu_Separadores copies them back and has Actu_Tabla rebuild the grid and the choosers.
 * TakeChoices writes the choosers into the schema, and has to run before a rebuild that is meant
 * to keep them.
 */
#include "dialogs/TForm_Importar_TXT.h"

#include <wx/tokenzr.h>

#include "base/TRegistroUsuario.h"
#include "dialogs/FormFields.h"
#include "dialogs/coordinates/TForm_Proyeccion_Datum.h"
#include "dialogs/coordinates/TFrame_Proyecciones.h"
#include "elements/fields/Fields.h"
#include "elements/filetypes/TElemsIO.h"
#include "files/translations/TIdiomaDef.h"
#include "formats/textimport/ColumnHeadings.h"
#include "formats/textimport/TSchemaImportDataGPS.h"
#include "formats/textimport/TextTable.h"
#include "vcl/controls/Buttons.h"
#include "vcl/forms/Layout.h"
#include "vcl/lists/Lists.h"
#include "vcl/lists/StringGrid.h"

namespace {

// No more lines than these are read, so the guesses about separators, headings and the range of
// the coordinates rest on them too.
constexpr size_t kPreviewLines = 100, kMostColumns = 100, kLongestCell = 200;
constexpr size_t kShortestBeginning = 3;             // of a word that tells it
constexpr int kColumnWidth = 110, kArrowWidth = 32;  // in the units of descriptions

// Commas come last: they may stand before decimals.
const char* LikelySeparator(const std::vector<std::string>& lines) {
    // The first one found in more than half of the lines wins: of 10 lines, 6 are enough and 5 are
    // not. For lines such as "1,5;2,5" the semicolon is thus found before the comma. Without
    // lines, none is chosen.
    for (const char* separator : {"\t", ";", ","}) {
        const auto has = [&](const std::string& line) { return line.find(separator) != line.npos; };
        if (2 * std::ranges::count_if(lines, has) > std::ssize(lines)) return separator;
    }
    return "";
}

wxString CellText(std::string_view value) {
    // Bytes that aren't valid UTF-8 give an empty text.
    wxString text = wxString::FromUTF8(value.data(), value.size()).Left(kLongestCell);
    text.Replace("\t", " ");
    text.Replace("\n", " ");
    // Within a quoted cell, a doubled quote stands for a single one.
    text.Replace("\"\"", "\"");
    return text;
}

}  // namespace

void TForm_Importar_TXT::DeclareControls() {
    Find(StringGridFitx, "StringGridFitx");
    Find(CheckBoxComa, "CheckBoxComa");
    Find(CheckBoxPuntoyComa, "CheckBoxPuntoyComa");
    Find(CheckBoxTAB, "CheckBoxTAB");
    Find(CheckBoxEspacio, "CheckBoxEspacio");
    Find(CheckBoxSeparadorTramos, "CheckBoxSeparadorTramos");
    Find(PanelCombos, "PanelCombos");
    Find(PanelProto, "PanelProto");
    DeclareEventVCL(&TForm_Importar_TXT::CheckBoxClick, "TForm_Importar_TXT::CheckBoxClick");
    DeclareEventVCL(&TForm_Importar_TXT::BotOkClick, "TForm_Importar_TXT::BotOkClick");
    DeclareEventVCL(&TForm_Importar_TXT::BotSaveClick, "TForm_Importar_TXT::BotSaveClick");
    DeclareEventVCL(&TForm_Importar_TXT::ButtonLoadClick, "TForm_Importar_TXT::ButtonLoadClick");
    // Whatever moves the columns paints them: scrolling, dragging their edges, resizing.
    StringGridFitx->GetGridWindow()->Bind(wxEVT_PAINT, [this](wxPaintEvent& e) {
        e.Skip();
        // Put off until the paint event is over, since it moves and shows other windows. Skip
        // leaves the painting itself to the grid.
        CallAfter(&TForm_Importar_TXT::PosicionaCombos);
    });
}

bool TForm_Importar_TXT::Ejecuta(const char* title, const TStringNomFitx& file, const TCampos& offered,
                                 TSchemaImportDataGPS& schema) {
    Caption = title;
    // The first entry has to be the one for an ignored column: the methods below take place 0 to
    // mean that no field was chosen.
    offered_ = offered;
    // The dialog works on the caller's schema itself, which may therefore be changed even after a
    // cancel.
    schema_ = &schema;
    PanelProto->Visible = Registro.EsModoProto();
    CheckBoxSeparadorTramos->Visible = schema.blankLinesEndLegs;
    CheckBoxSeparadorTramos->Checked = schema.blankLinesEndLegs;
    ReadPreview(file);
    // Comes before the search for names, which splits the headings at these separators. Separators
    // and fields that the schema brings along are kept.
    if (!schema.separators.strlen()) schema.separators = LikelySeparator(lines_);
    if (!schema.fields.Numero()) FindNamedColumns();
    // The boxes have to be set first, because Actu_Separadores reads them and overwrites the
    // schema's separators.
    Marca_Separadores();
    Actu_Separadores();

    if (!Ask()) return false;
    schema.blankLinesEndLegs = CheckBoxSeparadorTramos->Checked;
    // Zones belong to UTM, so a column of them overrides plain latitude and longitude.
    if (schema.fields.Busca(CAMPO_CoordUtmZone) >= 0 && schema.projection.Get_Proyeccion() == PROY_LatLon)
        schema.projection.Set_Proyeccion(PROY_UTM);
    return true;
}

void TForm_Importar_TXT::ReadPreview(const TStringNomFitx& file) {
    lines_.clear();
    TextTable table;
    DString error;
    // The dialog still opens for a file that can't be read, with an empty table.
    if (!table.Open(file, error)) return;
    for (std::string_view line; lines_.size() < kPreviewLines && table.Next(line);) lines_.emplace_back(line);
}

wxString TForm_Importar_TXT::NameOf(const TDatosCampo& field) const {
    DString name = PtrIdiomaDef->DudazUZI[174];  // "(ignore)"
    if (field.campo != TSchemaImportDataGPS::kIgnored) Nombre_Campo(field.campo, name);
    name.Elimina_Umpersand();
    return wxString::FromUTF8(name.c_str());
}

// By what other programs call them, else by the names of the fields: "Latitude" and "y" are in "Latitude or y
// (northing)".
void TForm_Importar_TXT::FindNamedColumns() {
    if (lines_.empty()) return;
    std::vector<std::string_view> headings, values;
    // Split without the inner separators, so that a heading of several words stays in one piece.
    TextTable::Split(lines_[0], schema_->separators.View(), "", headings);
    if (lines_.size() > 1) TextTable::Split(lines_[1], schema_->separators.View(), "", values);
    // The second line may be shorter than the first, or absent; its cells then count as empty.
    values.resize(headings.size());
    std::optional<int> otherName;
    for (size_t column = 0; column < headings.size(); column++) {
        const std::string_view text = TextTable::Unquoted(headings[column]);
        if (const std::optional<TEnumCampo> field =
                FieldOfHeading(text, TextTable::Unquoted(values[column]), offered_, schema_->fields)) {
            // Each column adds exactly one field to a list that was empty, so a place in the list
            // is also the number of the column.
            schema_->fields.Anyade(*field);
            continue;
        }
        const wxString heading = CellText(text).Lower();
        const auto means = [&](const TDatosCampo& field, bool whole) {
            const wxString name = NameOf(field).Lower();
            // An empty heading would be the beginning of every word, and a field that another
            // column has mustn't be taken for a mere resemblance. Both need the full name.
            if (whole || heading.empty() || schema_->fields.Busca(field.campo) >= 0) return name == heading;
            // "lat" finds "latitude" by its beginning, whereas a heading of one or two letters,
            // such as "y", has to be a whole word of the name.
            return std::ranges::any_of(wxStringTokenize(name, " ()"), [&](const wxString& word) {
                return heading.length() < kShortestBeginning ? word == heading : word.StartsWith(heading);
            });
        };
        const TDatosCampo* found = &offered_[0];
        // The later find replaces the earlier: a full name beats a beginning, and within a pass,
        // which runs backwards, the field offered first wins. Place 0 is left out, as it is the
        // answer when nothing fits.
        for (const bool whole : {false, true})
            for (int i = offered_.Numero() - 1; i > 0; i--)
                if (means(offered_[i], whole)) found = &offered_[i];
        // Just a candidate: a later column may still turn out to be the name by its heading, and
        // then this one stays ignored.
        if (found == &offered_[0] && !otherName && IsNameIfNoneIs(text)) otherName = int(column);
        schema_->fields.Anyade(found->campo);
    }
    if (otherName && offered_.Busca(CAMPO_WaypointName) >= 0 && schema_->fields.Busca(CAMPO_WaypointName) < 0)
        schema_->fields[*otherName].campo = CAMPO_WaypointName;
}

TRectIGd TForm_Importar_TXT::Edges(char decimal) const {
    // Needs both columns, which Lee has made sure of before OK ends the dialog.
    const int x = schema_->fields.Busca(CAMPO_CoordX), y = schema_->fields.Busca(CAMPO_CoordY);
    std::optional<TRectIGd> edges;
    std::vector<std::string_view> values;
    for (const std::string& line : lines_) {
        TextTable::Split(line, schema_->separators.View(), schema_->innerSeparators.View(), values);
        if (std::max(x, y) >= std::ssize(values)) continue;
        const auto east = TextTable::Coordinate(TextTable::Unquoted(values[x]), decimal),
                   north = TextTable::Coordinate(TextTable::Unquoted(values[y]), decimal);
        // Passes over lines whose cells don't read as coordinates, such as the headings.
        if (!east || !north) continue;
        // Starts at the first point rather than at an empty rectangle, which could draw the origin
        // into the range.
        if (!edges) edges.emplace(*east, *east, *north, *north);
        edges->Crece_Incluyendo(*east, *north);
    }
    return edges.value_or(TRectIGd());
}

// ---- Separators

void TForm_Importar_TXT::Marca_Separadores() {
    CheckBoxComa->Checked = schema_->separators.strchr(',') >= 0;
    CheckBoxPuntoyComa->Checked = schema_->separators.strchr(';') >= 0;
    CheckBoxTAB->Checked = schema_->separators.strchr('\t') >= 0;
    CheckBoxEspacio->Checked = schema_->innerSeparators.strchr(' ') >= 0;
}

void TForm_Importar_TXT::Actu_Separadores() {
    schema_->separators = DString(CheckBoxComa->Checked ? "," : "")
                          << (CheckBoxPuntoyComa->Checked ? ";" : "") << (CheckBoxTAB->Checked ? "\t" : "");
    // Spaces divide cells further but can't be the sole separator. The box is cleared as well as
    // disabled, so that it agrees with the schema.
    CheckBoxEspacio->Enabled = schema_->separators.strlen() > 0;
    if (!CheckBoxEspacio->Enabled) CheckBoxEspacio->Checked = false;
    schema_->innerSeparators = CheckBoxEspacio->Checked ? " " : "";
    Actu_Tabla();
}

// What was chosen so far stays.
void TForm_Importar_TXT::CheckBoxClick(TvclObject*) {
    TakeChoices();
    // Ignored columns at the end are dropped: X, Y, ignored, ignored becomes X, Y. Actu_Tabla
    // makes at least as many columns as there are fields, so the table couldn't get narrower
    // otherwise.
    TCampos& fields = schema_->fields;
    while (fields.Numero() && fields[fields.Numero() - 1].campo == offered_[0].campo) fields.EliminaUltim();
    Actu_Separadores();
}

// ---- The preview

void TForm_Importar_TXT::Actu_Tabla() {
    // The cells are views into lines_, which mustn't change while they are in use.
    std::vector<std::vector<std::string_view>> rows(lines_.size());
    size_t columns = std::max(schema_->fields.Numero(), 1);
    for (size_t row = 0; row < rows.size(); row++) {
        TextTable::Split(lines_[row], schema_->separators.View(), schema_->innerSeparators.View(), rows[row]);
        columns = std::max(columns, rows[row].size());
    }
    columns = std::min(columns, kMostColumns);

    TStringGrid& grid = *StringGridFitx;
    const wxGridUpdateLocker batch(&grid);
    grid.RowCount = std::max(static_cast<int>(rows.size()), 1) + 1;
    grid.ColCount = static_cast<int>(columns);
    grid.ClearGrid();
    grid.SetColLabelSize(grid.GetCharHeight() / 2);  // only to drag the edges by
    grid.SetDefaultColSize(TRectwxDlg(kColumnWidth, 0, *this).width, true);
    for (size_t column = 0; column < columns; column++) {
        // A blank takes the place of the letters that the grid would show by itself.
        grid.SetColLabelValue(static_cast<int>(column), " ");
        for (size_t row = 0; row < rows.size(); row++)
            if (column < rows[row].size())
                grid.SetCellValue(static_cast<int>(row), static_cast<int>(column),
                                  CellText(TextTable::Unquoted(rows[row][column])));
    }
    // With a single column the cells hold whole lines, so it is made as wide as they need.
    if (columns == 1) grid.AutoSizeColumn(0, false);
    MakeChoosers(static_cast<int>(columns));
}

void TForm_Importar_TXT::MakeChoosers(int count) {
    // Taken from the end, so that the column number each remaining chooser's handler has captured
    // stays right.
    for (; std::ssize(choosers_) > count; choosers_.pop_back()) delete choosers_.back();
    while (std::ssize(choosers_) < count) {
        auto* chooser = choosers_.emplace_back(new TComboBox);
        chooser->DfmData.Name << "ComboCampo" << choosers_.size() - 1;
        chooser->Parent = PanelCombos;
        chooser->Items->BeginUpdate();
        for (const TDatosCampo& field : offered_) chooser->Items->Add(NameOf(field));
        chooser->Items->EndUpdate();
        chooser->DropDownCount = offered_.Numero();
        chooser->SetPopupMinWidth(2 * TRectwxDlg(kColumnWidth, 0, *this).width);
        const int column = static_cast<int>(choosers_.size()) - 1;
        chooser->Bind(wxEVT_COMBOBOX, [this, column](wxCommandEvent& e) { e.Skip(), WidenColumn(column); });
    }
    // Choosers that were kept are set anew as well. A field that isn't offered, or a column beyond
    // the schema's fields, shows as ignored.
    for (int column = 0; column < count; column++) {
        choosers_[column]->ItemIndex =
            schema_->fields.Existe(column) ? std::max(offered_.Busca(schema_->fields[column].campo), 0) : 0;
        WidenColumn(column);
    }
    PosicionaCombos();
}

// So that one reads what it is said to hold.
void TForm_Importar_TXT::WidenColumn(int column) {
    const TComboBox& chooser = *choosers_[column];
    const wxString chosen = NameOf(offered_[std::max<int>(chooser.ItemIndex, 0)]);
    const int text = chooser.GetTextExtent(chosen).x, width = text + TRectwxDlg(kArrowWidth, 0, *this).width;
    // Widens but doesn't narrow, so a width that the user has dragged larger stays.
    if (width > StringGridFitx->GetColSize(column)) StringGridFitx->SetColSize(column, width);
}

void TForm_Importar_TXT::PosicionaCombos() {
    const wxSize room = PanelCombos->GetClientSize();
    // Negative once the grid is scrolled. Scrolled by 150 with columns of 110, the first chooser
    // is wholly outside and hidden; the second begins at -40 and is cut to the 69 that can be
    // seen.
    int left = StringGridFitx->CalcScrolledPosition({0, 0}).x;
    for (int column = 0; column < std::ssize(choosers_); column++) {
        const int width = StringGridFitx->GetColSize(column);
        const wxRect place = wxRect(left, 0, width - 1, room.y).Intersect(room);
        constexpr int kNarrowest = 40;
        choosers_[column]->Show(place.width >= kNarrowest);
        // This runs after each paint of the grid, so a chooser already in its place is left alone.
        if (place.width >= kNarrowest && place != choosers_[column]->GetRect())
            SetRectVCL(*choosers_[column], place);
        left += width;
    }
}

// ---- The answer

void TForm_Importar_TXT::TakeChoices() {
    // One entry for each chooser, the ignored ones included, keeps places in the list equal to
    // column numbers. A chooser with nothing selected counts as ignored.
    schema_->fields.Vacia();
    for (const TComboBox* chooser : choosers_)
        schema_->fields.Anyade(offered_[std::max<int>(chooser->ItemIndex, 0)].campo);
}

// Stands before both OK and Save, so that neither goes on without columns for X and Y. The schema
// has taken over the choices even when the answer is false.
bool TForm_Importar_TXT::Lee() {
    TakeChoices();
    if (schema_->fields.Busca(CAMPO_CoordX) >= 0 && schema_->fields.Busca(CAMPO_CoordY) >= 0) return true;
    forms::ShowError(PtrIdiomaDef->Balizas[49]);  // "Choose which column holds X (the..."
    return false;
}

void TForm_Importar_TXT::BotOkClick(TvclObject*) {
    if (Lee()) Finish();
}

void TForm_Importar_TXT::BotSaveClick(TvclObject*) {
    if (Lee()) ElemsIO.Guarda_Elemento_Como(*schema_);
}

void TForm_Importar_TXT::ButtonLoadClick(TvclObject*) {
    if (!ElemsIO.Abre_Elemento_Preguntando(*schema_)) return;
    // TakeChoices isn't called here: the choosers still show the former fields and would overwrite
    // those just loaded.
    Marca_Separadores();
    Actu_Separadores();
}

bool AskForTable(const char* title, const TStringNomFitx& file, const TCampos& offered,
                 const TRectCoord& seen, TSchemaImportDataGPS& schema) {
    constexpr double kFullTurn = 360;
    TForm_Importar_TXT columns;
    if (!columns.Ejecuta(title, file, offered, schema)) return false;
    TRectIGd edges = columns.Edges();
    // The largest distance from zero decides. A table around -3.7 and 40.4 passes as degrees; one
    // around 440000 and 4474000 can't be.
    const bool degrees = std::max({-edges.left, edges.right, -edges.bottom, edges.top}) <= kFullTurn;
    // The range is passed on just when the numbers are too large for degrees and the schema still
    // says latitude and longitude. Projection and datum are then reset, and the edges read again
    // with the file's own decimal mark.
    if (degrees || schema.projection.Get_Proyeccion() != PROY_LatLon)
        edges = {};
    else
        schema.projection = {}, schema.datum = -1, edges = columns.Edges(schema.DecimalMark(file));
    bool unasked = false;
    TForm_Proyeccion_Datum system;
    system.seen = seen;
    // One column of altitudes is enough to set this, and it has to be set before the dialog is
    // run.
    for (const TDatosCampo& column : schema.fields)
        system.Frame_Proyecciones1->withAltitudes |= TSchemaImportDataGPS::IsAltitude(column.campo);
    // "Coordinate system of %s"
    const DString question = forms::Filled(PtrIdiomaDef->Mapas[73], file.nom_fitx_sinext());
    return system.Ejecuta(schema.projection, schema.datum, question, edges, false, file, unasked, unasked,
                          unasked, false, false);
}
