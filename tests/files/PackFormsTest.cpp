/*
 * Packs descriptions of forms and checks that a mistake in one is reported with its line. The
 * set-up writes a tiny program source that declares one event handler, and With wraps the lines of
 * a case in a form and runs the Forms packer. Wrong forms must give one message, and a correct one
 * must pass silently and be found in dfm.zip.
 */
#include "files/PackDataTool.h"

namespace {

class PackForms : public PackDataTool {
protected:
    // The base class goes first, since its folders are written to here. The handler is declared
    // for TForm_A, and TForm_B inherits from it, so a form of class TForm_B can use it just if the
    // packer follows the base class.
    void SetUp() override {
        PackDataTool::SetUp();
        PutFile(raiz / "fuentes/a.h", "class TForm_B : public TForm_A {\n");
        PutFile(raiz / "fuentes/a.cpp", "DeclareEventVCL(&TForm_A::BotOkClick, \"TForm_A::BotOkClick\");\n");
    }
    // The description of a form with these lines in it, from line 2 on.
    std::string With(const std::string& lineas) {
        PutFile(datos / "dfm/Unit_Form_B.dfm", "object Form_B: TForm_B\n" + lineas + "end\n");
        return Pack("Forms");
    }
};

TEST_F(PackForms, RefusesWhatTheProgramWouldPassOver) {
    const struct {
        const char *lineas, *error;
    } cases[] = {
        {"Left = 1\n\nTop = 2\n", ":3: error: an empty line"},
        {"Lefft = 1\n", ":2: error: no control has a property Lefft"},
        {"Left = a\n", ":2: error: this is no whole number: a"},
        {"Color = clRed\n", ":2: error: no Color is called clRed"},
        {"Font.Color = clBtnFace\n", ":2: error: no Font.Color is called"},
        {"Align = alBotom\n", ":2: error: no Align is called alBotom"},
        {"Anchors = [akLeft, akMiddle]\n", ":2: error: no edge is called akMiddle"},
        {"Items = <\n", ":2: error: only Columns may be a collection"},
        {"OnClick = BotNoClick\n", ":2: error: no DeclareControls declares TForm_B::BotNoClick"},
        {"object P: TPanle\nend\n", ":2: error: there is no control class TPanle"},
        {"object P: TPanel\nend\nobject P: TLabel\nend\n", ":4: error: another object has the name P"},
        {"object P: TPanel\n", ":3: error: the file ends inside an object"},
        {"end\n", ":3: error: something follows the form's end"},
        {"Glyph.Data = {\nZZ}\n", ":3: error: these are no hexadecimal digits"},
    };
    for (const auto& c : cases) {
        const std::string messages = With(c.lineas);
        EXPECT_NE(messages.find(std::string("Unit_Form_B.dfm") + c.error), std::string::npos)
            << c.lineas << messages;
        EXPECT_EQ(std::count(messages.begin(), messages.end(), '\n'), 1) << messages;
    }
}

TEST_F(PackForms, PacksEachFormUnderItsName) {
    // The good form has what a simple check might stumble over: a collection, a frame with an
    // inherited control inside, and handlers that only the base class declares.
    const char* lineas =
        "Caption = 'x'\nClientWidth = 10\nobject P: TListView\nAnchors = [akLeft, akTop]\nColumns = <\nitem\n"
        "Caption = 'a'\nend>\nOnClick = BotOkClick\nend\ninline F: TFrame_A\ninherited P: TEdit\n"
        "OnChange = BotOkClick\nend\nend\n";
    EXPECT_EQ(With(lineas), "");
    // A zip keeps the names of its entries uncompressed, so the name can be found in the raw
    // bytes.
    EXPECT_NE(Lee(raiz / "out/dfm.zip").find("Unit_Form_B.dfm"), std::string::npos);
}

}  // namespace
