/*
 * Times a form of kControls children built by TForm_Hundred against the same number of wxButton
 * and wxStaticText windows made directly on a wxDialog. Start brings up wxWidgets and writes the
 * form's description, as text, into a zip in the temporary folder. Both benchmarks call it before
 * their loop, because no window can be made until the toolkit runs.
 */
#include <benchmark/benchmark.h>
#include <wx/app.h>
#include <wx/init.h>

#include <filesystem>
#include <string>

#include "files/archives/TZipWrite.h"
#include "vcl/controls/Buttons.h"
#include "vcl/controls/TextControls.h"
#include "vcl/forms/Forms.h"

// Building a form of 100 controls, half labels and half buttons, against making the same windows with the
// toolkit alone. Under 50 ms is what the eye takes for at once.

class TForm_Hundred : public TForm {
public:
    // Called in this constructor and not in a base one, so that virtual calls made from it already
    // reach this class's DeclareControls.
    TForm_Hundred() { Create_wx(); }
    void DeclareControls() override { DeclareEventVCL(&TForm_Hundred::Click, "TForm_Hundred::Click"); }
    void Click(TvclObject*) {}
};

namespace {

constexpr int kControls = 100;

// Ten places to a row: 37 gives x = 420 and y = 90. The last, 99, starts at 540, 270 and with 55
// by 25 still fits in 600 by 300.
wxPoint Place(int i) { return {i % 10 * 60, i / 10 * 30}; }

void Start() {
    // The second benchmark finds the application already set and keeps it and the zip.
    if (wxTheApp) return;
    wxApp::SetInstance(new wxApp);
    int argc = 0;
    wxEntryStart(argc, static_cast<char**>(nullptr));

    std::string text = "object F: TForm_Hundred\n  ClientWidth = 600\n  ClientHeight = 300\n";
    for (int i = 0; i < kControls; i++) {
        const std::string n = std::to_string(i);
        text += "  object C" + n + (i % 2 ? ": TButton\n    OnClick = Click\n" : ": TLabel\n") +
                "    Caption = 'C" + n + "'\n    Left = " + std::to_string(Place(i).x) +
                "\n    Top = " + std::to_string(Place(i).y) +
                "\n    Width = 55\n    Height = 25\n    Anchors = [akLeft, akTop, akRight]\n  end\n";
    }
    text += "end\n";
    const std::string folder = std::filesystem::temp_directory_path();
    TStringNomFitx::SetFolders(folder.c_str(), folder.c_str(), folder.c_str(), "", "", "");
    TZipWrite zip;
    DString error;
    zip.Create((folder + "/dfm.zip").c_str(), error);
    zip.AddFile("Unit_Form_Cien.dfm", text.data(), static_cast<int>(text.size()), error);
    zip.CloseCreate(&error);
}

void FormOf100Controls(benchmark::State& state) {
    Start();
    for (auto _ : state) {
        TForm_Hundred form;
        // A form that loaded only in part would otherwise be timed as a fast one.
        if (form.ChildControls().Numero() != kControls) state.SkipWithError("the form isn't complete");
    }
}

void SameWindowsOfTheToolkit(benchmark::State& state) {
    Start();
    for (auto _ : state) {
        wxDialog dialog(nullptr, wxID_ANY, "");
        dialog.SetClientSize(800, 400);
        for (int i = 0; i < kControls; i++)
            if (i % 2)
                new wxButton(&dialog, wxID_ANY, "C", Place(i), {55, 25});
            else
                new wxStaticText(&dialog, wxID_ANY, "C", Place(i), {55, 25});
    }
}

BENCHMARK(SameWindowsOfTheToolkit)->Unit(benchmark::kMillisecond);
BENCHMARK(FormOf100Controls)->Unit(benchmark::kMillisecond);

}  // namespace
