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
std::unique_ptr<TControl> Nuevo() {
    return std::make_unique<Control>(nullptr);
}

constexpr struct {
    std::string_view name;
    std::unique_ptr<TControl> (*make)();
} kClasses[] = {
    // clang-format off
    {"TBitBtn", Nuevo<TBitBtn>},
    {"TButton", Nuevo<TButton>},
    {"TButtonsPanel", Nuevo<TLayoutPanel<loButtons>>},
    {"TCheckBox", Nuevo<TCheckBox>},
    {"TCheckListBox", Nuevo<TCheckListBox>},
    {"TColumnPanel", Nuevo<TLayoutPanel<loColumn>>},
    {"TComboBox", Nuevo<TComboBox>},
    {"TCoolBar", Nuevo<TCoolBar>},
    {"TDateTimePicker", Nuevo<TDateTimePicker>},
    {"TEdit", Nuevo<TEdit>},
    {"TFieldsPanel", Nuevo<TLayoutPanel<loFields>>},
    {"TGroupBox", Nuevo<TGroupBox>},
    {"THotKey", Nuevo<THotKey>},
    {"TImage", Nuevo<TImage>},
    {"TImageList", Nuevo<TImageList>},
    {"TLabel", Nuevo<TLabel>},
    {"TLabeledEdit", Nuevo<TLabeledEdit>},
    {"TListBox", Nuevo<TListBox>},
    {"TListView", Nuevo<TListView>},
    {"TMaskEdit", Nuevo<TMaskEdit>},
    {"TMemo", Nuevo<TMemo>},
    {"TMenuItem", Nuevo<TMenuItem>},
    {"TPageControl", Nuevo<TPageControl>},
    {"TPaintBox", Nuevo<TPaintBox>},
    {"TPanel", Nuevo<TPanel>},
    {"TPopupMenu", Nuevo<TPopupMenu>},
    {"TProgressBar", Nuevo<TProgressBar>},
    {"TRadioButton", Nuevo<TRadioButton>},
    {"TRadioGroup", Nuevo<TRadioGroup>},
    {"TRichEdit", Nuevo<TRichEdit>},
    {"TRowPanel", Nuevo<TLayoutPanel<loRow>>},
    {"TScrollBar", Nuevo<TScrollBar>},
    {"TScrollBox", Nuevo<TScrollBox>},
    {"TSpeedButton", Nuevo<TSpeedButton>},
    {"TSplitter", Nuevo<TSplitter>},
    {"TStatusBar", Nuevo<TStatusBar>},
    {"TStringGrid", Nuevo<TStringGrid>},
    {"TTabSheet", Nuevo<TTabSheet>},
    {"TTimer", Nuevo<TTimer>},
    {"TToolBar", Nuevo<TToolBar>},
    {"TToolButton", Nuevo<TToolButton>},
    {"TTrackBar", Nuevo<TTrackBar>},
    {"TTreeView", Nuevo<TTreeView>},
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
