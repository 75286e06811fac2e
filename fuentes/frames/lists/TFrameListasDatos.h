#pragma once
#include <functional>
#include <unordered_set>

#include "elements/fields/FieldCatalogue.h"
#include "elements/fields/TCampos.h"
#include "frames/lists/ListJobs.h"
#include "frames/lists/TPropertyTable2D_ZKV.h"

class TVectorComandas;
class TVisor_VarnoGPS;

// The list of one element: its children as the rows of a table, sorted, searched and selected. No window.
//
// A "row" is a place in the table, an "index" one in the data, whose order only the two buttons change. Long
// work is begun by the operations here and goes on in Work. Main thread only.
class TFrameListasDatos : public TPropertyTable2D_ZKV {
public:
    ~TFrameListasDatos() override;

    // `fields`: its columns, in the place of those of the kind.
    void Init(TElementoGPS& element, ListKind kind, TVisor_VarnoGPS& view, const TCampos* fields = nullptr);
    TElementoGPS* Element() const;  // null: there is none, or it has been closed
    ListKind Kind() const { return kind_; }
    TVisor_VarnoGPS& View() const { return *view_; }
    bool ReadOnly() const;

    // ---- Rows
    int RowCount() const override { return onlyHits_ ? int(hits_.size()) : count_; }
    int Count() const { return count_; }  // hidden ones too
    int IndexAt(int row) const;           // -1: no such row
    int RowOf(int index) const;           // -1: it isn't shown
    TElementoGPS* ElementAt(int row) const { return rows_ ? rows_->At(IndexAt(row)) : nullptr; }
    bool Concerns(const TElementoGPS* changed) const;  // null: anything
    bool Outgrown() const { return rows_ && rows_->Count() != count_; }
    void Actu_Lista();      // the data has changed: it follows, and keeps its place
    void NewPosition();     // the nearest row is another
    void Actu_Deletings();  // before painting
    bool CanMoveRow(int step) const;
    void MoveRow(int step);  // the selected one, in the data

    // ---- Columns (ListColumns.cpp)
    const TCampos& Columns() const { return columns_; }
    TEnumCampo FieldOf(int column) const { return columns_[column].campo; }
    TCampos OfferedColumns() const;
    bool PuedeSeleccionarCampos() const { return !fixedColumns_ && OfferedColumns().Numero() > 0; }
    void CalculaCampos();  // from the setting
    void Init_Header();    // the titles, and the widths that the user didn't choose
    // These three are saved.
    void SetColumns(const TCampos& columns);
    void SetColumnWidth(int column, int width);  // or kFitted
    void ColumnMoved(int from, int to);

    // ---- Long work
    void Click_Reordena_Items(int column);  // sorts by it, or the other way round
    // The first hit is selected as soon as it is found. Bit c of `columns` is column c; 0: all.
    void BuscarTexto(const DString& text, bool onlyResults, unsigned long long columns);
    void BuscarSiguiente(int direction);
    int HitCount() const { return int(hits_.size()); }
    int CurrentHit() const { return currentHit_; }  // from 1; 0: none
    bool Searching() const { return find_ != nullptr; }
    // The rows as they are shown. `ended` isn't called after a cancel, or when rows have gone meanwhile.
    using ExportEnded = std::function<void(bool saved, const DString& error)>;
    void Exporta_a_Web(const TStringNomFitx& file, bool temporary, ExportEnded ended);
    bool Work(double milliseconds);  // true: more is to be done
    const ListJob* Job() const;      // that runs now, or null
    void CancelWork();

    // ---- The selection, which is the map's too (ListSelection.cpp)
    int SelCount() const { return selection.Count(); }
    std::pair<TElementoGPS*, TEnumCampo> HolderOf(int row, int column) const {
        return rows_->HolderOf(IndexAt(row), FieldOf(column));
    }
    TElementoGPS* GetSelPtr() const { return SelCount() == 1 ? ElementAt(selection.First()) : nullptr; }
    void GetSelects(VectorP<TElementoGPS>& elements) const;  // appends
    // Very many rows are only handed over when a command needs them; until then the map has the whole
    // element.
    void ActuSels_PropertyTable_to_Ppal(bool forCommand = false);
    bool HoldsSelectionBack() const { return heldBack_; }
    void TakeSelectionOfView(bool show);
    void RevealOnMap() const;  // moves the map to the one selected row, unless it is seen
    void PaintOnMap(IDCcoord& map) const;
    bool Carga_Menu_Popup(TVectorComandas& menu, bool onHeader);

protected:
    void EvOnGetElementStr(int row, int column, CellText& cell) override;
    bool EvOnDrawElement(int row, int column, IDC& dc, const TRectIG& r, TColorIG& background,
                         TColorIG& ink) override;
    bool IsGoing(int row) const override { return !going_.empty() && going_.contains(ElementAt(row)); }
    bool IsPicture(int row, int column) const override;

private:
    int PlaceOf(int index) const { return size_t(index) < places_.size() ? places_[size_t(index)] : index; }
    std::vector<TEnumCampo> Fields() const;
    void GuardaCamposHeader();
    bool KeepsSort() const { return kind_ == LIST_Fleet || kind_ == LIST_FleetHistory; }
    void Rearrange(const std::function<void()>& change);  // the same elements stay selected
    void Reordena_Items();
    void StartFind();
    void Step();
    void SortEnded();
    void TakeHits(bool ended);
    void GoToHit(int number);
    void MarkPoints(bool selected);
    std::vector<int> RowsSelectedInView() const;

    ListKind kind_ = LIST_Children;
    TVisor_VarnoGPS* view_ = nullptr;
    std::unique_ptr<ListRows> rows_;
    int count_ = 0;
    TCampos columns_;
    bool fixedColumns_ = false;
    std::unordered_set<const TElementoGPS*> going_;

    TEnumCampo sortField_ = kNoField;
    std::vector<int> order_, places_;  // index by place, and back; rows beyond them stand where they are

    SoughtText sought_;
    std::vector<int> hits_;  // indexes, in the order of the table
    int currentHit_ = 0;
    bool onlyHits_ = false;
    bool freshSearch_ = false;  // hits are shown as they come; else all at once, in the place of the old ones

    std::unique_ptr<ListSort> sort_;
    std::unique_ptr<ListFind> find_;
    std::unique_ptr<ListExport> export_;
    ExportEnded exportEnded_;
    bool outdated_ = false;  // values have changed since the sort or the search began

    bool handingOver_ = false, heldBack_ = false;
    RefElemento firstHeldBack_;        // the first row of a selection that is held back
    std::vector<RefElemento> marked_;  // points whose flag it has set
    bool markedMany_ = false;          // ... too many to remember
};
