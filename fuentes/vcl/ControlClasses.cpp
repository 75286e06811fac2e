#include <string_view>

#include "vcl/Buttons.h"
#include "vcl/Forms.h"
#include "vcl/PopupMenus.h"
#include "vcl/TSplitter.h"
#include "vcl/TTimer.h"
#include "vcl/TextControls.h"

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
} classes[] = {
    {"TButton", Nuevo<TButton>},       {"TLabel", Nuevo<TLabel>},       {"TMenuItem", Nuevo<TMenuItem>},
    {"TPopupMenu", Nuevo<TPopupMenu>}, {"TSplitter", Nuevo<TSplitter>}, {"TTimer", Nuevo<TTimer>},
};

}  // namespace

std::unique_ptr<TControl> TwxVCLform::NewControl(const TDataDFM& data) {
    for (const auto& c : classes)
        if (data.ClassName.Vista() == c.name) return c.make();
    DString error = "Control desconocido. ";
    error << data.ClassName << " (" << data.Name << ")";
    ErrorWXVCL(error);
    return nullptr;
}
