/*
 * Shows the steps of a colour scale in a grid and edits one value at a time in a text box laid
 * over its cell. EditRow opens the box and EndEdit reads it. Edits, deletions, loaded files and
 * the default all go through Change, which alters the scale under its lock, stores it, fills the
 * grid again and tells the owner. Init must come before any of this, since it sets the scale they
 * all use.
 */
#include "frames/properties/TFrame_Edit_Color_Variable.h"

#include <cmath>

#include "base/DecimalMark.h"
#include "base/TUnidades.h"
#include "dialogs/FormFields.h"
#include "elements/colours/TColorVariableParams.h"
#include "elements/filetypes/FileNameDialog.h"
#include "files/translations/TIdiomaDef.h"
#include "geo/math/Rounding.h"
#include "vcl/controls/PopupMenus.h"
#include "vcl/controls/TextControls.h"
#include "vcl/lists/StringGrid.h"

namespace {

// The order is that of the grid's columns; kColumns is their number and stays last.
enum Column { kNumber, kValue, kColour, kColumns };
constexpr int kFewestSteps = 2;
constexpr double kSameValue = 0.0001;

wxColour ForToolkit(const TColorIG& colour) {
    return {uint8_t(colour.Red()), uint8_t(colour.Green()), uint8_t(colour.Blue())};
}

// Of a height, in the user's unit.
DString WholeNumber(const TColorDeg& step) {
    // The small amount, added away from zero, keeps a conversion that falls just short from losing
    // a whole unit: 299.99995 becomes 300.00005 and shows 300, not 299. A true 299.9 still shows
    // 299.
    const double shown = Unidades.Convierte_a_Usuario(step.Value(), MAG_Altitude);
    return DString() << TruncInt(shown + std::copysign(kSameValue, shown));
}

}  // namespace

TFrame_Edit_Color_Variable::TFrame_Edit_Color_Variable(TControl* parent) : TFrame(parent) {
    Create_wx(parent);
    StringGridColors->Bind(wxEVT_GRID_CELL_RIGHT_CLICK, [this](wxGridEvent& e) {
        // The menu's commands take their row from the grid's cursor, so the clicked cell must
        // become the current one first.
        StringGridColors->SetGridCursor(e.GetRow(), e.GetCol());
        const wxPoint mouse = wxGetMousePosition();
        BuscaPopupMenu("PopupMenuColores")->Popup(mouse.x, mouse.y);
    });
    StringGridColors->Bind(wxEVT_KEY_DOWN, [this](wxKeyEvent& e) {
        e.GetKeyCode() == WXK_F2&& editedRow_ < 0 ? EditRow(StringGridColors->Row) : e.Skip();
    });
}

void TFrame_Edit_Color_Variable::DeclareControls() {
    using F = TFrame_Edit_Color_Variable;
    Find(StringGridColors, "StringGridColors");
    Find(EditAlt, "EditAlt");
    DeclareEventVCL(&F::StringGridColorsDblClick, "TFrame_Edit_Color_Variable::StringGridColorsDblClick");
    DeclareEventVCL(&F::EditAltExit, "TFrame_Edit_Color_Variable::EditAltExit");
    DeclareEventVCL(&F::EditAltKeyDown, "TFrame_Edit_Color_Variable::EditAltKeyDown");
    DeclareEventVCL(&F::PopupDeleteItemClick, "TFrame_Edit_Color_Variable::PopupDeleteItemClick");
    DeclareEventVCL(&F::PopupSetAsDefaultClick, "TFrame_Edit_Color_Variable::PopupSetAsDefaultClick");
    DeclareEventVCL(&F::PopupSaveColorsAsClick, "TFrame_Edit_Color_Variable::PopupSaveColorsAsClick");
    DeclareEventVCL(&F::PopupLoadColorsClick, "TFrame_Edit_Color_Variable::PopupLoadColorsClick");
}

void TFrame_Edit_Color_Variable::Init(TColorVariableParams& scale) {
    scale_ = &scale;
    Fill();
}

// Steps lie the other way round: of five, row 0 shows step 4 and row 4 shows step 0. The row isn't
// checked here, so callers ask Existe.
int TFrame_Edit_Color_Variable::Row_a_Color(int row) const { return scale_->degradado.Numero() - 1 - row; }

void TFrame_Edit_Color_Variable::Fill() {
    TStringGrid& grid = *StringGridColors;
    grid.ColCount = kColumns;
    grid.RowCount = scale_->degradado.Numero();
    for (int row = 0; row < scale_->degradado.Numero(); row++) {
        const TColorDeg& step = scale_->degradado[Row_a_Color(row)];
        grid.Cells[kNumber][row] = row + 1;
        grid.Cells[kValue][row] = WholeNumber(step) << " " << Unidades.Nombre_Unidad_Mag(MAG_Altitude);
        grid.SetCellBackgroundColour(row, kColour, ForToolkit(step.color));
    }
    if (grid.GetNumberCols()) grid.AutoSizeColumn(kNumber, false);
    grid.ForceRefresh();
}

void TFrame_Edit_Color_Variable::Change(const std::function<void()>& change) {
    {
        // The change and VaciaFast share one lock, so whoever takes it never finds new steps
        // beside what was worked out from the old. It ends before storing and messages, which
        // could take long.
        const TCriticalSectionZKVEntra lock(scale_->crit);
        change();
        scale_->VaciaFast();
    }
    // If storing fails the change still holds in memory, and the grid shows it.
    if (DString error; !scale_->Guarda(error) && error.strlen()) forms::ShowError(error);
    Fill();
    if (onChange) onChange();
}

// ---- A value

void TFrame_Edit_Color_Variable::StringGridColorsDblClick(TvclObject*) {
    if (StringGridColors->Col == kValue) EditRow(StringGridColors->Row);
}

void TFrame_Edit_Color_Variable::EditRow(int row) {
    if (!scale_->degradado.Existe(row)) return;
    // Also the sign that the box is open: F2 and EndEdit look at it.
    editedRow_ = row;
    wxRect cell = StringGridColors->CellToRect(row, kValue);
    // CellToRect knows nothing of scrolling, while the box becomes a child of the window that
    // scrolls.
    cell.SetPosition(StringGridColors->CalcScrolledPosition(cell.GetPosition()));
    EditAlt->Reparent(StringGridColors->GetGridWindow());
    EditAlt->SetSize(cell);
    EditAlt->Text = WholeNumber(scale_->degradado[Row_a_Color(row)]);
    EditAlt->Show();
    EditAlt->wxTextCtrl::SetFocus();
    EditAlt->SelectAll();
}

void TFrame_Edit_Color_Variable::EditAltKeyDown(TvclObject*, unsigned short& key, TShiftState) {
    if (key != WXK_RETURN) return;
    key = 0;
    // Return on a text that is no number keeps the box open. Leaving the box with such a text
    // drops it, through EditAltExit.
    if (forms::ParseNumber(DString(EditAlt->Text), kThousandsOfHeight))
        EndEdit(), StringGridColors->wxGrid::SetFocus();
    else
        forms::Refuse(*EditAlt);
}

bool TFrame_Edit_Color_Variable::EndEdit() {
    // Taken back before the box is hidden: hiding can cost it the focus, and EditAltExit then
    // calls this again. The second call finds -1 and does nothing.
    const int row = std::exchange(editedRow_, -1);
    const DString text = EditAlt->Text;
    EditAlt->Hide();
    if (row < 0) return true;
    TColorDeg& step = scale_->degradado[Row_a_Color(row)];
    // The box shows whole numbers only. A step at 123.7 shows 123, and without this test just
    // leaving the box would make it 123.
    if (text == WholeNumber(step)) return true;
    std::optional<double> value = forms::ParseNumber(text, kThousandsOfHeight);
    if (value) value = Unidades.Convierte_a_Metrico(*value, MAG_Altitude);
    if (value && std::abs(*value - step.Value()) > kSameValue)
        Change([&] {
            (step.absoluto ? step.valor_abs : step.valor_rel) = *value;
            // A new value can change the order. `step` refers to a place in the list, so after
            // sorting it may be another step.
            scale_->degradado.QuickSort();
        });
    return value.has_value();
}

// ---- The menu

void TFrame_Edit_Color_Variable::PopupDeleteItemClick(TvclObject*) {
    const int step = Row_a_Color(StringGridColors->Row);
    // At least two steps stay.
    if (scale_->degradado.Numero() > kFewestSteps && scale_->degradado.Existe(step))
        Change([&] { scale_->degradado.Elimina(step); });
}

void TFrame_Edit_Color_Variable::PopupSetAsDefaultClick(TvclObject*) {
    Change([this] { scale_->SetDefault(); });
}

void TFrame_Edit_Color_Variable::PopupSaveColorsAsClick(TvclObject*) {
    TStringNomFitx file;
    // "Save the colours as..."
    if (!Get_Nombre_Archivo(TA_Hipsometricos, file, GNA_Guardar, PtrIdiomaDef->DudazUZI[190])) return;
    if (DString error; !scale_->GuardaBin(file, error)) forms::ShowError(error);
}

void TFrame_Edit_Color_Variable::PopupLoadColorsClick(TvclObject*) {
    TStringNomFitx file;
    // "Load colours..."
    if (Get_Nombre_Archivo(TA_Hipsometricos, file, GNA_Abrir, PtrIdiomaDef->DudazUZI[191])) LoadFile(file);
}

void TFrame_Edit_Color_Variable::LoadFile(const TStringNomFitx& file) {
    // Read into a scale of its own first, so a file that can't be read leaves the edited one
    // untouched. Only the steps and the two limits are taken over.
    TColorVariableParams read;
    if (DString error; !read.LeeBin(file, error)) return forms::ShowError(error);
    Change([&] {
        std::swap(scale_->degradado, read.degradado);
        scale_->minimo = read.minimo;
        scale_->maximo = read.maximo;
    });
}
