/*
 * Opens the program's forms and has their layout examined, first as their descriptions alone
 * define them and then with their own code and awkward contents. Described builds a form or frame
 * from its .dfm file and recurses into the frames embedded there; filled_forms calls the real
 * dialogs. The parameter of EveryForm is the language, so both tests run once for each.
 */
#include <wx/display.h>

#include <filesystem>
#include <fstream>
#include <regex>
#include <set>

#include "dialogs/TForm_InputDialog.h"
#include "dialogs/TForm_MessageBoxEx.h"
#include "dialogs/TForm_MessageBox_Check.h"
#include "dialogs/TForm_Pregunta_Radios.h"
#include "dialogs/TForm_Show_Frame.h"
#include "dialogs/TForm_YoAbout.h"
#include "dialogs/coordinates/TForm_Anillo_Fijo.h"
#include "dialogs/coordinates/TForm_Anillo_Variable.h"
#include "dialogs/coordinates/TForm_Dialog_Coords.h"
#include "dialogs/coordinates/TForm_Importar_Unidades_Offsets.h"
#include "dialogs/coordinates/TForm_Lista_Datums.h"
#include "dialogs/coordinates/TForm_Proyeccion.h"
#include "dialogs/coordinates/TForm_Proyeccion_Datum.h"
#include "files/translations/TIdiomaDef.h"
#include "geo/plane/TRectIGd.h"
#include "support/WithForms.h"

// The layout of every form, in English and Spanish; CMakeLists.txt runs it again with large letters, and
// with those on a small screen.

namespace {

const auto kDescriptions = std::filesystem::path(TEST_FIXTURES "/../../../data/dfm").lexically_normal();

// Any form or frame as its description has it, without its code.
template <class Base>
class Described : public Base {
public:
    // unit_ is set before Create_wx runs, so DeclareControls can already use it to find the
    // description.
    Described(wxWindow* parent, const std::string& unit) : unit_(unit) {
        this->TwxVCLform::Create_wx(parent, true, unit.c_str());
    }

    // Looks for lines such as "inline Frame_Coordenadas1: TFrame_Coordenadas" and builds the frame
    // from Unit_Frame_Coordenadas, which in turn declares those inside it.
    void DeclareControls() override {
        static const std::regex embedded(R"(inline (\w+): T(\w+))");
        std::ifstream file(kDescriptions / (unit_ + ".dfm"));
        for (std::string line; std::getline(file, line);) {
            std::smatch found;
            if (!std::regex_search(line, found, embedded)) continue;
            // BuscaDatosFrame may replace both: the parent by the control that holds the frame,
            // and the index by the place of its data.
            TControl* parent = this;
            int index = -1;
            this->BuscaDatosFrame(found.str(1).c_str(), parent, index);
            (new Described<TFrame>(parent->Window(), "Unit_" + found.str(2)))->InitWithData(*this, index);
        }
    }

private:
    std::string unit_;
};

// Tries the layout with a word too long to wrap, an ampersand, which labels may take for a
// shortcut mark, and a line break.
constexpr char kLongText[] =
    "The file "
    "/home/somebody/maps/a_name_without_any_blank_that_is_wider_than_the_whole_window_could_ever_be.imp has "
    "changed & can't be read again. What is to be done with the copy that is open?\nThink twice.";

TProyeccion Projection(EProyeccion code) {
    TProyeccion projection;
    projection.Set_Proyeccion(code);
    return projection;
}

// Forms whose code gives them texts or controls of their own: one line each. Those that other tests open are
// checked there too.
const std::function<void()> filled_forms[] = {
    [] {
        TForm_MessageBoxEx(nullptr, kLongText, "Title", nullptr, 2, "Keep both of them", "Replace", "Skip");
    },
    [show = true]() mutable {
        TForm_MessageBox_Check().Ejecuta(kLongText, "Title", MB_YesNo, show, false, kLongText);
    },
    [text = DString()]() mutable { Execute_Dialog_Input(kLongText, "Title", text, nullptr, false, true); },
    [point = TPuntoCoord(TPuntoGrados(2.1, 41.5))]() mutable {
        // The dialogs write into their arguments, so such a lambda owns them as captures and is
        // mutable.
        Ejecuta_TDialogUTM(point, "Go to", false, false, false);
    },
    [projection = TProyeccion()]() mutable {
        // Assigned anew at each opening: the array outlives the first language, and the dialog may
        // have changed the projection.
        TForm_Proyeccion().Ejecuta(projection = Projection(PROY_Lambert_2SP), nullptr);
    },
    [projection = TProyeccion()]() mutable {
        TForm_Importar_Unidades_Offsets().Ejecuta(projection = Projection(PROY_UTM), true);
    },
    [projection = TProyeccion(), datum = 0, box = true]() mutable {
        TForm_Proyeccion_Datum().Ejecuta(projection, datum, "Import", {}, true, "/maps/a.shp", box, box, box,
                                         true, true);
    },
    [] { TForm_Lista_Datums().ShowModal(); },
    [] { TForm_Anillo_Fijo().Ejecuta(); },
    [] { TForm_Anillo_Variable().Ejecuta(); },
    [] { TForm_YoAbout().ShowModal(); },
};

class EveryForm : public WithForms, public testing::WithParamInterface<int> {
    void SetUp() override {
        WithForms::SetUp();
        // Comes after the fixture's own SetUp, so that the language chosen here is the one in
        // force.
        TIdiomaDef::Cambia_Idioma(GetParam());
    }
};

TEST_P(EveryForm, IsWellLaidOutAsDescribed) {
    // Without their code these show all their pages at once.
    const std::set<std::string> need_room = {"Unit_Form_wizard_fotos", "Unit_Form_LoginPasswordInputBox"};
    const bool small_screen = wxDisplay().GetClientArea().height < 800;
    for (const auto& file : std::filesystem::directory_iterator(kDescriptions)) {
        const std::string unit = file.path().stem();
        SCOPED_TRACE(unit);
        if (small_screen && need_room.contains(unit)) continue;
        if (unit.starts_with("Unit_Form_")) {
            Described<TForm> form(nullptr, unit);
            form.Show();
            Wait();
            ExpectWellLaidOut(form);
            Picture(form, unit);
        } else if (unit.starts_with("Unit_Frame_")) {
            // A frame cannot stand alone, so a host form shows it. Descriptions with neither
            // prefix are passed over.
            TForm_Show_Frame host;
            host.ShowModalFrame(new Described<TFrame>(&host, unit), false);
        }
    }
    warnings.clear();  // of the handlers that nobody declared
}

TEST_P(EveryForm, IsWellLaidOutWhenFilled) {
    for (const auto& open : filled_forms) open();
}

INSTANTIATE_TEST_SUITE_P(Languages, EveryForm, testing::Values(0, 1));

}  // namespace
