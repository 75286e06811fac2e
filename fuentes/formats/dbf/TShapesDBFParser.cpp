/*
 * Writes elements as the rows of a dBASE table, with a template and a code page file beside it,
 * and opens such tables so that each column is a field of the program. Crea collects all cells
 * first, since the header needs the final widths before a row is written, and then puts its files
 * into a transaction. Abre registers the columns as fields in table order; Busca_Campo takes a
 * place in `fields` for a column number, so both lists must keep the same order. Without a `table`
 * the parser is closed, and the record methods then answer with false, -1 or nothing.
 */
#include "formats/dbf/TShapesDBFParser.h"

#include <algorithm>
#include <cstring>
#include <set>

#include "base/ErrorTexts.h"
#include "base/TCodePageHelper.h"
#include "commands/Commands.h"
#include "elements/fields/Fields.h"
#include "elements/fields/TValCampo.h"
#include "files/folders/SafePaths.h"
#include "files/io/FileTransaction.h"
#include "files/markup/HtmlText.h"
#include "files/translations/TIdiomaDef.h"
#include "formats/FileWork.h"
#include "formats/RecordText.h"
#include "formats/dbf/TDatosPRT.h"
#include "formats/dbf/TDatosShapeDBF.h"
#include "formats/dbf/TParserDBF.h"

namespace {

// Loses against any measured width, as those start from 1 in ReadCells.
constexpr uint8_t kMeasured = 0;     // as wide as its texts
// Lies outside the 0 to 15 decimals that ReadCells puts in its place, which has to happen before
// the table is created.
constexpr uint8_t kAsWritten = 255;  // as many decimals as they have
constexpr size_t kLongestName = 10;

// What a field's column looks like when it doesn't follow from the field itself. A width given
// here is a minimum: ReadCells widens the column for longer texts but doesn't narrow it.
struct FixedColumn {
    TEnumCampo field;
    const char* name;
    char type;
    uint8_t width, decimals;
    const char* relation;  // the start of its line in the template
};

constexpr FixedColumn kFixedColumns[] = {
    {CAMPO_LineDescription, "NAME", TCampoDBF::kText, TCampoDBF::kTypedText, 0, "*.name        = "},
    {CAMPO_LineType, "TYPE", TCampoDBF::kText, kMeasured, 0, nullptr},
    {CAMPO_LineLayer, "LAYER", TCampoDBF::kText, kMeasured, 0, nullptr},
    {CAMPO_LineColour, "LINECOLOUR", TCampoDBF::kText, kMeasured, 0, nullptr},
    {CAMPO_LineFillColour, "FILLCOLOUR", TCampoDBF::kText, kMeasured, 0, nullptr},
    {CAMPO_LineFillStyle, "FILLSTYLE", TCampoDBF::kText, kMeasured, 0, nullptr},
    {CAMPO_LineTransparency, "TRANSPAR", TCampoDBF::kText, kMeasured, 0, nullptr},
    {CAMPO_LineStyle, "LINESTYLE", TCampoDBF::kText, kMeasured, 0, nullptr},
    {CAMPO_LineShowUpToScale, "SHOWUPTO", TCampoDBF::kText, kMeasured, 0, nullptr},
    {CAMPO_LineDirection, "DIRECTION", TCampoDBF::kNumber, kMeasured, kAsWritten, nullptr},
    {CAMPO_LineCeiling, "CEILING", TCampoDBF::kNumber, TCampoDBF::kTypedFigure, kAsWritten, nullptr},
    {CAMPO_LineAltitude, "ALTITUDE", TCampoDBF::kNumber, TCampoDBF::kTypedFigure, kAsWritten, nullptr},
    {CAMPO_LineWidthPixels, "WIDTH_PX", TCampoDBF::kNumber, TCampoDBF::kTypedFigure, kAsWritten, nullptr},
    {CAMPO_LineWidthOnGround, "WIDTH_M", TCampoDBF::kNumber, TCampoDBF::kTypedFigure, kAsWritten, nullptr},
    {CAMPO_LineNumberOfPoints, "POINTS", TCampoDBF::kNumber, kMeasured, kAsWritten, nullptr},
    {CAMPO_LineLength, "LENGTH", TCampoDBF::kNumber, kMeasured, kAsWritten, nullptr},
    {CAMPO_LinePerimeter, "PERIMETER", TCampoDBF::kNumber, kMeasured, kAsWritten, nullptr},
    {CAMPO_LineArea, "AREA", TCampoDBF::kNumber, kMeasured, kAsWritten, nullptr},
    {CAMPO_TrackName, "TRACKNAME", TCampoDBF::kText, TCampoDBF::kTypedText, 0, nullptr},
    {CAMPO_TrackDate, "DATE", TCampoDBF::kText, 20, 0, nullptr},
    {CAMPO_WaypointName, "NAME", TCampoDBF::kText, 75, 0, "*.name        = "},
    {CAMPO_WaypointDescription, "DESCRIPT", TCampoDBF::kText, 255, 0, "*.description = "},
    {CAMPO_WaypointSymbolName, "ICON", TCampoDBF::kText, 20, 0, nullptr},
    {CAMPO_WaypointAltitude, "ELEVATION", TCampoDBF::kNumber, TCampoDBF::kTypedFigure, 2, "*.elevation   = "},
};

// Looks the field up among the fixed columns first, and adds its line to the template if it has
// one, such as "*.name        = NAME". Any other field is named by its label, or by its field name
// when the label is empty, and has its width measured later.
TCampoDBF ColumnFor(const TDatosCampo& field, RecordText& pattern) {
    const auto fixed = std::ranges::find(kFixedColumns, field.campo, &FixedColumn::field);
    if (fixed != std::end(kFixedColumns)) {
        if (fixed->relation) pattern << fixed->relation << fixed->name << " \r\n";
        return {fixed->name, fixed->type, fixed->width, fixed->decimals};
    }
    const bool number = Magnitud_Campo(field.campo) == MAG_Scalar;  // also that of a table's numbers
    TCampoDBF column{field.etiqueta, TCampoDBF::kText, kMeasured};
    if (number) column.type = TCampoDBF::kNumber, column.decimals = kAsWritten;
    if (!column.name.strlen()) Nombre_Campo(field.campo, column.name);
    return column;
}

// At most so many bytes, in whole letters.
std::string_view Beginning(std::string_view text, size_t bytes) {
    while (bytes > 0 && bytes < text.size() && (text[bytes] & 0xC0) == 0x80) bytes--;
    // The loop has stepped back from bytes of the form 10xxxxxx, which continue a UTF-8 letter.
    // Cutting "año" (61 C3 B1 6F) to 2 bytes would split the "ñ", so only "a" is left.
    return text.substr(0, bytes);
}

// Files keep only the beginning of a name, which may be that of others too.
void MakeNamesDifferent(VectorS<TCampoDBF>& columns) {
    // Holds the names in capitals, because columns are found in any letter case: "Name" and "NAME"
    // would be the same one.
    std::set<std::string> taken;
    for (TCampoDBF& column : columns) {
        const DString whole = column.name;
        // The first try has no number; later ones give up letters for it, so that the name stays
        // within ten bytes. After "DESCRIPTION1" has become "DESCRIPTIO", "DESCRIPTION2" is cut to
        // the same, finds it taken and becomes "DESCRIPTI2".
        for (int n = 1;; n++) {
            const std::string number = n > 1 ? std::to_string(n) : "";
            column.name = ToText(Beginning(whole.View(), kLongestName - number.size())) << number.c_str();
            DString inCapitals = column.name;
            inCapitals.A_Mayusculas();
            if (taken.insert(inCapitals.c_str()).second) break;
        }
    }
}

// Gives the text for one cell, empty when the element has no such value. A number column gets
// either a number or an empty text.
DString CellOf(TElementoGPS& element, TEnumCampo field, const TCampoDBF& column) {
    constexpr double kNoAltitude = -1000;
    TValCampo value;
    if (!element.Retorna_Val_Campo_Global1(field, value, true, false)) return {};
    if (field == CAMPO_WaypointDescription) return TextOfHtml(value.texto);
    if (column.type != TCampoDBF::kNumber) return value.texto;
    // ReadCells replaces this mark only after its last row, so it can still be relied on here. The
    // text is kept as it is, unless it is no number.
    if (column.decimals == kAsWritten)
        return TCampoDBF::DecimalsOf(value.texto.View()) >= 0 ? value.texto : DString();
    // A figure of -1000 or less counts as unknown and leaves the cell empty, as does a value
    // without text.
    const bool known = value.texto.strlen() && value.valor > kNoAltitude;
    return known ? ToText(RecordText().Fixed(value.valor, column.decimals).View()) : DString();
}

// Abre and Crea both get the name from here, so a table that was just made finds its own template
// when it is opened.
TStringNomFitx TemplateOf(TStringNomFitx table) {
    table.Cambia_Ext("PRT");
    return table;
}

}  // namespace

TShapesDBFParser::TShapesDBFParser(TElementoGPS* parent) : TElementoGPS(OBJ_Shape, parent) {}
TShapesDBFParser::~TShapesDBFParser() = default;

// ---- Its files

// Other programs learn it from the ".cpg" file beside the table; a former one must not stay.
static bool NameCodepage(const TStringNomFitx& table, int codepage, FileTransaction& files, DString& error) {
    // A side file that is already there is written under the name it has. Only without one is a
    // name made up, in capitals if the table ends in "DBF".
    TStringNomFitx side = table;
    if (!FindSideFile(table, "cpg", side))
        (side = table).Cambia_Ext(table.extension() == "DBF" ? "CPG" : "cpg");
    return TShapesDBFParser::StageCodepage(side, codepage, files, error);
}

// Only stages the file: the caller has to commit `files` for it to take its place.
bool TShapesDBFParser::StageCodepage(const TStringNomFitx& side, int codepage, FileTransaction& files,
                                     DString& error) {
    RecordText text;
    text << TCodePageHelper::CodepageNumToName(codepage);
    return SaveFile(files.Stage(side), kWritePlainText, error,
                    [&](TFicheroZKV& f) { return text.WriteTo(f); });
}

bool TShapesDBFParser::Abre(const TStringNomFitx& file, DString& error, TMonitorProc* monitor,
                            bool writable) {
    // The former table is closed even if the new one can't be opened; the parser is closed then,
    // as `table` is set only after success.
    Cierra();
    auto opened = std::make_unique<TParserDBF>();
    opened->codepage = codepage;
    if (!opened->Abre(file, error, writable)) return false;
    table = std::move(opened);
    nombre = file;
    pattern = std::make_unique<TDatosPRT>();
    // A null `pattern` means that there is no template, and whatever uses it must test for that.
    if (!pattern->Lee_PRT_o_Default(TemplateOf(file))) pattern = nullptr;

    fields.Vacia();
    for (const TCampoDBF& column : table->columns) {
        TEnumTipoMagnitudes magnitude = column.type == TCampoDBF::kNumber ? MAG_Scalar
                                        : column.type == TCampoDBF::kDate ? MAG_Date
                                                                          : MAG_None;
        // Comes before RegistraCampo, since the field is registered with the magnitude that stands
        // after this call. Linka has to wait until the field exists.
        if (pattern) pattern->Magnitud_Campo(column.name, magnitude);
        const TEnumCampo field =
            RegistraCampo(DString("ShapesDBF::") << column.name, column.name, magnitude, -1, -1, 1);
        fields.Anyade(field);
        if (pattern) pattern->Linka(column.name, field);
    }
    if (pattern && pattern->cache) Cache_To_Ram(monitor, -1);
    return true;
}

// Makes one row for each element and one column for each field. With a `transaction` the files are
// only staged, the caller commits them and this parser stays closed; without one they are
// committed here and the new table is opened for writing.
bool TShapesDBFParser::Crea(const TStringNomFitx& file, const TCampos& columns,
                            VectorP<TElementoGPS>& elements, DString& error, TMonitorProc* monitor,
                            FileTransaction* transaction) {
    Cierra();
    FileTransaction own;
    FileTransaction& files = transaction ? *transaction : own;
    fields = TCampos(columns);
    table = std::make_unique<TParserDBF>();
    table->codepage = codepage;
    RecordText text;
    text << "version       = 1\r\n";
    for (const TDatosCampo& field : fields) table->columns.Anyade(ColumnFor(field, text));

    // Has to come before the table is created, because the header is made from these names.
    MakeNamesDifferent(table->columns);

    std::string cells;
    // The order matters: ReadCells settles widths and decimals, Crea writes them into the header,
    // and WriteCells fills the rows. The first failure skips the rest.
    const bool written = ReadCells(elements, cells, error, monitor) &&
                         table->Crea(files.Stage(file), error) && WriteCells(cells, elements.Numero());
    // Cierra stands first so that the table is closed even after a failure, and so that an error
    // on closing also stops the commit.
    if (!Cierra(&error) || !written) return false;
    if (!SaveFile(files.Stage(TemplateOf(file)), kWriteText, error,
                  [&](TFicheroZKV& f) { return text.WriteTo(f); }))
        return false;
    if (!NameCodepage(file, codepage, files, error)) return false;
    // Abre must follow the commit, as the table isn't under its own name before.
    return transaction || (own.Commit(error) && Abre(file, error, monitor, true));
}

// Row by row, each with a zero behind it; the columns become wide enough for them.
bool TShapesDBFParser::ReadCells(VectorP<TElementoGPS>& elements, std::string& cells, DString& error,
                                 TMonitorProc* monitor) {
    StepCounter progress(monitor, elements.Numero());
    struct Needed {
        int width = 1, decimals = 0;
    };
    // Set by a cell longer than 254 bytes, or longer than its column if that was made wider still.
    bool anyCut = false;
    std::vector<Needed> needed(size_t(fields.Numero()));
    for (TElementoGPS& element : elements) {
        for (int column = 0; column < fields.Numero(); column++) {
            const DString cell = CellOf(element, fields[column].campo, table->columns[column]);
            Needed& most = needed[size_t(column)];
            const int decimals = table->columns[column].type == TCampoDBF::kNumber
                                     ? std::max(TCampoDBF::DecimalsOf(cell.View()), 0)
                                     : 0;
            // Decimals are counted apart from the rest, as the longest whole part and the most
            // decimals may come from different cells. "123.5" needs 4 and 1, "7.25" needs 2 and 2;
            // together that makes 4 + 2 = 6, enough for "123.50".
            most.width = std::max(most.width, cell.strlen() - decimals);
            most.decimals = std::max(most.decimals, decimals);
            cells.append(cell.c_str(), size_t(cell.strlen()) + 1);
            anyCut |= cell.strlen() > std::max(TParserDBF::kWidestColumn, int(table->columns[column].width));
        }
        if (!progress.Step()) return FailAsCancelled(error);
    }
    for (int column = 0; column < fields.Numero(); column++) {
        const Needed& most = needed[size_t(column)];
        TCampoDBF& made = table->columns[column];
        if (made.decimals == kAsWritten) made.decimals = uint8_t(std::min(most.decimals, 15));
        // The limit is applied before the cast, as a uint8_t would turn 300 into 44. A column that
        // starts with 120 stays so for short texts and grows to 200 for one of 200 bytes.
        made.width =
            std::max(made.width, uint8_t(std::min(most.width + most.decimals, TParserDBF::kWidestColumn)));
    }
    // "The table of a shapefile holds texts of up..."
    if (anyCut) AddNote(error, PtrIdiomaDef->DudazUZI[20238]);
    // Cut texts are no failure: `error` may carry the note while the answer is true.
    return true;
}

// Walks through `cells` in the order in which ReadCells filled it, rows outside and columns
// inside. An empty cell is a lone zero, so it still moves the pointer by one; a skipped cell would
// shift all that follow.
bool TShapesDBFParser::WriteCells(const std::string& cells, int rows) {
    if (!table->Incre_Registros(rows)) return false;
    const char* cell = cells.data();
    for (int row = 0; row < rows; row++)
        for (int column = 0; column < fields.Numero(); column++, cell += std::strlen(cell) + 1)
            if (!table->SetValorCampo(row, column, DString(cell))) return false;
    return true;
}

// Makes the table alone, with the code page of `model`, which must be open. `fields` and `pattern`
// stay as they were; Abre is what sets them. If creation fails, the current table is kept.
bool TShapesDBFParser::CreaCopiandoHeader(const TStringNomFitx& file, const TShapesDBFParser& model,
                                          DString& error) {
    if (!model.table) return false;
    auto created = std::make_unique<TParserDBF>();
    created->codepage = model.table->codepage;
    if (!created->CreaCopiandoHeader(file, *model.table, error)) return false;
    table = std::move(created);
    return true;
}

// Answers true if there was nothing to close. The table is dropped even when closing it fails, so
// the answer can't be asked for again. `fields` outlives it.
bool TShapesDBFParser::Cierra(DString* error) {
    const bool written = !table || table->Cierra(error);
    table = nullptr;
    pattern = nullptr;
    return written;
}

// ---- Records

int TShapesDBFParser::Numero() const { return table ? table->Numero() : -1; }

// Tests `table` because `fields` still lists the columns after Cierra.
int TShapesDBFParser::Busca_Campo(TEnumCampo field) const { return table ? fields.Busca(field) : -1; }

// Gives a field only if a name is exactly the text of one column. A prefix, suffix, route number,
// second column or translation makes it a composed one, and the answer is CAMPO_None:
// "NAME|NUMBER" has no single field to write a new name to.
TEnumCampo TShapesDBFParser::NameField() const {
    if (!pattern) return CAMPO_None;
    for (const Relation other : {Relation::Prefix, Relation::Suffix, Relation::RouteNumber})
        if ((*pattern)[other].field != CAMPO_None) return CAMPO_None;
    const TRelacionDbfPolyVarno& name = (*pattern)[Relation::Name];
    return name.secondField == CAMPO_None && name.table.empty() ? name.field : CAMPO_None;
}

// The view points to this parser and mustn't be used after it is gone. The record number isn't
// checked here.
bool TShapesDBFParser::GetDatosShape(int record, TDatosShapeDBF& view) {
    if (!table) return false;
    view.parser = this;
    view.record = record;
    return true;
}

// Views a record that exists, or appends one if `record` is the next number. With 5 records, 3 is
// viewed, 5 is appended, and 7 gives -1.
int TShapesDBFParser::NuevoDatosShape(TDatosShapeDBF& view, int record) {
    if (!table || record < 0 || (record >= Numero() && table->Crea_Nuevo_Registro() != record)) return -1;
    GetDatosShape(record, view);
    return record;
}

bool TShapesDBFParser::CopiaRegistro(TShapesDBFParser& source, int record) {
    return table && source.table && table->CopiaRegistro(*source.table, record);
}

bool TShapesDBFParser::RemoveRecords(std::vector<int> records) {
    return table && table->RemoveRecords(std::move(records));
}

bool TShapesDBFParser::KeepRows(std::span<const int> rows) { return table && table->KeepRows(rows); }

std::string TShapesDBFParser::RawRow(int record) { return table ? table->ReadRecord(record) : std::string(); }

void TShapesDBFParser::SetRawRow(int record, std::string_view bytes) {
    if (table) table->WriteRecord(record, bytes);
}

// Counts only relations that were linked to a column of this table; a template that merely names a
// column isn't enough.
bool TShapesDBFParser::Colores_En_Dbf() const {
    return pattern && (pattern->colour.field != CAMPO_None || pattern->secondColour.field != CAMPO_None ||
                       pattern->icon.field != CAMPO_None || pattern->HasLinkedRelation());
}

void TShapesDBFParser::Cache_To_Ram(TMonitorProc* monitor, long long maxBytes) {
    if (table) table->Cache_To_Ram(monitor, maxBytes);
}

void TShapesDBFParser::DeleteCache() {
    if (table) table->DeleteCache();
}

void TShapesDBFParser::Sort2(std::span<const TEnumCampo> keys, TMonitorProc* monitor, bool asReal) {
    std::vector<int> columns;
    for (const TEnumCampo field : keys) columns.push_back(Busca_Campo(field));
    // One missing key cancels the whole sort, as the table would throw for column -1.
    if (table && std::ranges::count(columns, -1) == 0) table->Sort2(columns, monitor, asReal);
}

// Collects a view of each record whose cell equals `value`. `records` is emptied first, even when
// the field is unknown and the answer is false.
bool TShapesDBFParser::CreateDataSetWhereEqual(TEnumCampo field, const DString& value,
                                               VectorP<TDatosShapeDBF>& records) {
    records.Vacia();
    const int column = Busca_Campo(field);
    // Also covers a closed parser, for which Busca_Campo gives -1, so `table` can be used from
    // here on.
    if (column < 0) return false;
    int first = 0, last = Numero() - 1;
    // A sorted column narrows the search to one stretch of records. If none matches, both ends are
    // -1, and the loop from 0 to -1 does nothing.
    if (column == table->SortedColumn()) table->SeleccionaRegistrosOrdenados(value, first, last);
    DString cell;
    for (int record = std::max(first, 0); record <= last; record++) {
        table->GetValorCampo(record, column, cell);
        if (cell != value) continue;
        auto view = std::make_unique<TDatosShapeDBF>();
        GetDatosShape(record, *view);
        // Hands the view over to `records`.
        records.Anyade(view.release());
    }
    return records.Numero() > 0;
}

// ---- As an element

bool TShapesDBFParser::Retorna_Val_Campo_Global2(TEnumCampo field, TValCampo& value, TParamsRetValCampo&) {
    if (!table) return false;
    switch (field) {
        case CAMPO_Name:
            value.texto = table->Name();
            return true;
        case CAMPO_ElementColumns:
        case CAMPO_ElementRows:
            value.valor = field == CAMPO_ElementRows ? Numero() : table->columns.Numero();
            // The cast makes the text a whole number.
            value.texto = int(value.valor);
            return true;
        case CAMPO_ElementAvailableFields:
            value.texto = "";
            // The last name is followed by a comma and a blank too, as in "NAME, TYPE, ".
            for (const TCampoDBF& column : table->columns) value.texto << column.name << ", ";
            return true;
        default:
            return false;
    }
}

TDibIG* TShapesDBFParser::GetIcon(int& index, TStringNomFitx&) {
    index = -1;
    return nullptr;
}

// These are the fields that Retorna_Val_Campo_Global2 answers; one added here needs a case there.
void TShapesDBFParser::Obten_Campos_Props(TCampos& shown) {
    for (const TEnumCampo field :
         {CAMPO_Name, CAMPO_ElementColumns, CAMPO_ElementRows, CAMPO_ElementAvailableFields})
        shown.Anyade(field);
}

// The menu gets the same commands whatever the flags are.
int TShapesDBFParser::SetMenuPopup(TVectorComandas& menu, EFlagsContextMenuElemGPS, int) {
    for (const int command : {CMD_Properties, CMD_OpenAttachment, CMD_ListOfEntities})
        menu.Anyade_Comanda(command);
    return true;
}
