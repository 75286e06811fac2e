#include <string_view>

#include "vcl/TTimer.h"
#include "vcl/controls/BitmapButton.h"
#include "vcl/controls/Buttons.h"
#include "vcl/controls/DateRichColour.h"
#include "vcl/controls/Panels.h"
#include "vcl/controls/PopupMenus.h"
#include "vcl/controls/StatusBar.h"
#include "vcl/controls/THotKey.h"
#include "vcl/controls/TRichEdit.h"
#include "vcl/controls/TScrollBox.h"
#include "vcl/controls/TSplitter.h"
#include "vcl/controls/TextControls.h"
#include "vcl/forms/Forms.h"
#include "vcl/lists/ListView.h"
#include "vcl/lists/Lists.h"
#include "vcl/lists/StringGrid.h"
#include "vcl/lists/TreeView.h"
#include "vcl/painting/TPaintBox.h"
#include "vcl/tabs/PageControl.h"

// The control classes that form descriptions may name. A new control adds its header and its line, and its
// name stands in FormGrammar.h.

namespace {

template <class Control>
std::unique_ptr<TControl> Create() {
    return std::make_unique<Control>(nullptr);
}

constexpr struct {
    std::string_view name;
    std::unique_ptr<TControl> (*make)();
} kClasses[] = {
    // clang-format off
    {"TBitBtn", Create<TBitBtn>},
    {"TButton", Create<TButton>},
    {"TButtonsPanel", Create<TLayoutPanel<loButtons>>},
    {"TCheckBox", Create<TCheckBox>},
    {"TCheckListBox", Create<TCheckListBox>},
    {"TColumnPanel", Create<TLayoutPanel<loColumn>>},
    {"TComboBox", Create<TComboBox>},
    {"TCoolBar", Create<TCoolBar>},
    {"TDateTimePicker", Create<TDateTimePicker>},
    {"TEdit", Create<TEdit>},
    {"TFieldsPanel", Create<TLayoutPanel<loFields>>},
    {"TGroupBox", Create<TGroupBox>},
    {"THotKey", Create<THotKey>},
    {"TImage", Create<TImage>},
    {"TImageList", Create<TImageList>},
    {"TLabel", Create<TLabel>},
    {"TLabeledEdit", Create<TLabeledEdit>},
    {"TListBox", Create<TListBox>},
    {"TListView", Create<TListView>},
    {"TMaskEdit", Create<TMaskEdit>},
    {"TMemo", Create<TMemo>},
    {"TMenuItem", Create<TMenuItem>},
    {"TPageControl", Create<TPageControl>},
    {"TPaintBox", Create<TPaintBox>},
    {"TPanel", Create<TPanel>},
    {"TPopupMenu", Create<TPopupMenu>},
    {"TProgressBar", Create<TProgressBar>},
    {"TRadioButton", Create<TRadioButton>},
    {"TRadioGroup", Create<TRadioGroup>},
    {"TRichEdit", Create<TRichEdit>},
    {"TRowPanel", Create<TLayoutPanel<loRow>>},
    {"TScrollBar", Create<TScrollBar>},
    {"TScrollBox", Create<TScrollBox>},
    {"TSpeedButton", Create<TSpeedButton>},
    {"TSplitter", Create<TSplitter>},
    {"TStatusBar", Create<TStatusBar>},
    {"TStringGrid", Create<TStringGrid>},
    {"TTabSheet", Create<TTabSheet>},
    {"TTimer", Create<TTimer>},
    {"TToolBar", Create<TToolBar>},
    {"TToolButton", Create<TToolButton>},
    {"TTrackBar", Create<TTrackBar>},
    {"TTreeView", Create<TTreeView>},
    // clang-format on
};

}  // namespace

std::unique_ptr<TControl> TwxVCLform::NewControl(const TDataDFM& data) {
    for (const auto& c : kClasses)
        if (data.ClassName.View() == c.name) return c.make();
    DString error = "Control desconocido. ";
    error << data.ClassName << " (" << data.Name << ")";
    ErrorWXVCL(error);
    return nullptr;
}
