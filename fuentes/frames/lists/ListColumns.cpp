// The columns of a list, and their setting.
#include <algorithm>

#include "elements/TElementoGPS.h"
#include "elements/fields/FieldTable.h"
#include "elements/fields/Fields.h"
#include "files/ini/TvarConfig.h"
#include "frames/lists/TFrameListasDatos.h"

namespace {

// A field passes only if it is in the fixed table or registered, and its magnitude is not a group,
// a command or void. The three headings are turned away by name before that.
bool CanBeColumn(TEnumCampo field) {
    constexpr TEnumCampo kHeadings[] = {CAMPO_LineGroupGeneral, CAMPO_LineGroupDbf, CAMPO_LineRouting};
    if (std::ranges::count(kHeadings, field)) return false;
    const TEnumTipoMagnitudes magnitude = Magnitud_Campo(field);
    return (FindFixedField(field) || IDCampoRegistrado(field)) && magnitude != MAG_GroupField &&
           magnitude != MAG_CommandField && magnitude != MAG_Void;
}

// Each field once, groups by their members, and widths that can be seen.
void AddColumns(TCampos& columns, const TCampos& fields) {
    using Table = TPropertyTable2D_ZKV;
    // A group itself fails CanBeColumn, but its `subcampos` are still walked, so its members take
    // the place where it stood. Of a field that comes twice, the first one wins and its width with
    // it.
    for (const TDatosCampo& field : fields) {
        if (CanBeColumn(field.campo) && columns.Busca(field.campo) < 0)
            columns.Anyade(field.campo)->ancho =
                field.ancho > 0 ? std::clamp(field.ancho, Table::kNarrowest, Table::kWidest) : Table::kFitted;
        if (field.subcampos) AddColumns(columns, *field.subcampos);
    }
}

TCampos AsColumns(const TCampos& fields) {
    TCampos columns;
    AddColumns(columns, fields);
    return columns;
}

bool StandsAtRight(TEnumCampo field) {
    const TEnumTipoMagnitudes m = Magnitud_Campo(field);
    return IsNumberField(field) && m != MAG_Coordinate && m != MAG_Date && m != MAG_TimeOfDay &&
           m != MAG_Boolean;
}

}  // namespace

std::vector<TEnumCampo> TFrameListasDatos::Fields() const {
    std::vector<TEnumCampo> fields;
    for (const TDatosCampo& column : columns_) fields.push_back(column.campo);
    return fields;
}

// The style's own offer comes first, then what the first row's element offers, and last the fields
// meant for a list without rows.
TCampos TFrameListasDatos::OfferedColumns() const {
    TCampos fields;
    if (const auto offered = StyleOf(kind_).offered)
        offered(fields);
    else if (TElementoGPS* first = rows_ ? rows_->At(0) : nullptr)
        first->Obten_Campos_Listas(fields);
    else if (const auto usual = StyleOf(kind_).offeredWithoutRows)
        usual(fields);
    if (count_ && !fields.Numero()) fields.Anyade(CAMPO_Name);
    return AsColumns(fields);
}

// A stored setting wins if at least one valid column is left of it; next come the usual columns,
// and then all that are offered. Fixed columns are left alone and only get their header built
// anew.
void TFrameListasDatos::CalculaCampos() {
    const ListStyle& style = StyleOf(kind_);
    if (!fixedColumns_) {
        TCampos stored, usual;
        if (style.setting) stored << style.setting().d_str();
        if (style.usual) style.usual(usual);
        columns_ = AsColumns(stored);
        if (!columns_.Numero()) columns_ = style.usual ? AsColumns(usual) : OfferedColumns();
    }
    Init_Header();
}

void TFrameListasDatos::Init_Header() {
    header.clear();
    for (const TDatosCampo& column : columns_) {
        DString name;
        Abreviacion_Campo(column.campo, name);
        header.push_back({WithUnit(name, column.campo), column.ancho, StandsAtRight(column.campo)});
    }
    // The sorted column is found again by its field, as its number may have changed. The inner max
    // keeps the upper bound at 0 when there are no columns, since std::clamp needs bounds in
    // order.
    sortedColumn = columns_.Busca(sortField_);
    canChooseColumns = PuedeSeleccionarCampos();
    current.column = std::clamp(current.column, 0, std::max(columns_.Numero() - 1, 0));
    hovered = {};
}

// Fixed columns must not overwrite what the user has chosen for this kind of list.
void TFrameListasDatos::GuardaCamposHeader() {
    if (const auto setting = StyleOf(kind_).setting; setting && !fixedColumns_) {
        DString text;
        columns_ >> text;
        setting() = text;
    }
}

void TFrameListasDatos::SetColumns(const TCampos& columns) {
    columns_ = AsColumns(columns);
    GuardaCamposHeader();
    Init_Header();
}

void TFrameListasDatos::SetColumnWidth(int column, int width) {
    if (!columns_.Existe(column)) return;
    // Header and columns change together, without Init_Header, so that the hovered and current
    // cells stay. The width is kept as given and only clamped when the setting is read back.
    header[size_t(column)].width = columns_[column].ancho = width;
    GuardaCamposHeader();
}

void TFrameListasDatos::ColumnMoved(int from, int to) {
    if (!columns_.Existe(from) || !columns_.Existe(to)) return;
    columns_.Desplaza(from, to);
    GuardaCamposHeader();
    Init_Header();
}
