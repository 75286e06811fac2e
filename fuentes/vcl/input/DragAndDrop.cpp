/*
 * Carries drags between controls and from other programs. BeginDrag runs the toolkit's drag until
 * it ends, and meanwhile Source_DnD tells the drop targets whose drag it is. A target reports to
 * the functions of Application, which accept or refuse, while leaving, and a drop without readable
 * data, go to the control as events.
 */
#include "vcl/input/DragAndDrop.h"

#include <wx/dnd.h>

#include "vcl/forms/Forms.h"

namespace {

constexpr int kNowhere = -1000, kEndUnknown = -10000;
constexpr auto kNoText = " ";    // the toolkit drops nothing without data
TControl* Source_DnD = nullptr;  // whose drag is running; null: one from outside

// Takes file names and texts for one control.
class TDropTargetVCL : public wxDropTarget {
public:
    explicit TDropTargetVCL(TControl& owner) : owner_(owner) {
        // The composite owns the two objects added to it, and the target owns the composite.
        auto* data = new wxDataObjectComposite;
        data->Add(new wxFileDataObject);
        data->Add(new wxTextDataObject);
        SetDataObject(data);
    }

    wxDragResult OnDragOver(wxCoord x, wxCoord y, wxDragResult) override {
        TDragDropDataZKV record = Registro(x, y);
        if (Application && Application->OnDragOver) Application->OnDragOver(record);
        return record.accept ? wxDragCopy : wxDragNone;
    }

    void OnLeave() override {
        if (Source_DnD) owner_.OnDragLeaveW();
    }

    wxDragResult OnData(wxCoord x, wxCoord y, wxDragResult result) override {
        TDragDropDataZKV record = Registro(x, y);
        if (!GetDragData(record)) {
            // The control's own event gets the position within the window, whereas the record
            // holds the one on the screen.
            owner_.OnDragDropW(x, y);
            return result;
        }
        if (Application && Application->OnDrop) Application->OnDrop(record);
        return record.accept ? wxDragCopy : wxDragNone;
    }

private:
    TDragDropDataZKV Registro(int x, int y) const {
        TDragDropDataZKV record;
        const TPointIG screen = owner_.ClientToScreenV({x, y});
        record.X = screen.x, record.Y = screen.y;
        record.source = Source_DnD;
        return record;
    }

    bool GetDragData(TDragDropDataZKV& record) {
        auto* all = static_cast<wxDataObjectComposite*>(GetDataObject());
        // The data must be fetched before the received format is asked for, as fetching is what
        // sets it.
        if (!GetData()) return false;
        const wxDataObjectSimple* received = all->GetObject(all->GetReceivedFormat());
        if (auto* text = dynamic_cast<const wxTextDataObject*>(received)) {
            record.kind = TDragDropDataZKV::Text;
            // A drag of our own that carries just the blank stands for no text; from outside a
            // blank is kept.
            if (!Source_DnD || text->GetText() != kNoText) record.text = text->GetText();
        } else if (auto* files = dynamic_cast<const wxFileDataObject*>(received)) {
            record.kind = TDragDropDataZKV::Files;
            for (const wxString& name : files->GetFilenames()) record.files.Anyade(DString(name).c_str());
        }
        return record.kind != TDragDropDataZKV::Over;
    }

    TControl& owner_;
};

}  // namespace

void TControl::BeginDrag(bool, int, const char* text) {
    if (!window_) return;
    wxTextDataObject data{text && *text ? wxString(DString(text)) : wxString(kNoText)};
    wxDropSource source(data, window_);
    const wxWeakRef<wxWindow> alive = window_;
    Source_DnD = this;
    source.DoDragDrop(wxDrag_AllowMove);
    Source_DnD = nullptr;
    // Handlers run during the drag and may delete this control, so its members are off limits
    // unless the window still lives.
    if (!alive) return;
    TwxvclEventParams p;
    p.X = p.Y = kEndUnknown;
    DoEvent(eOnEndDrag, nullptr, &p);
}

bool TControl::CreateDropTarget() {
    if (!window_->GetHandle()) return true;  // it gets it with the window
    // Both drag events lead here, and the flag keeps the second from replacing the target.
    if (!std::exchange(drop_target_, true)) window_->SetDropTarget(new TDropTargetVCL(*this));
    return true;
}

int TControl::OnDragOverW(int x, int y, int) {
    TwxvclEventParams p;
    p.Source = Source_DnD;
    p.X = x, p.Y = y;
    p.State = TDragState::Over;
    DoEvent(eOnDragOver, nullptr, &p);
    return p.Accept ? wxDragCopy : wxDragNone;
}

void TControl::OnDragLeaveW() {
    TwxvclEventParams p;
    p.Source = Source_DnD;
    // Leaving comes as the same event as moving over, so a handler tells them apart by State.
    p.X = p.Y = kNowhere;
    p.State = TDragState::Leaves;
    DoEvent(eOnDragOver, nullptr, &p);
}

int TControl::OnDragDropW(int x, int y) {
    TwxvclEventParams p;
    p.Source = Source_DnD;
    p.X = x, p.Y = y;
    DoEvent(eOnDragDrop, nullptr, &p);
    return 0;
}
