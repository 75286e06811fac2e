/*
 * Runs template pages with embedded script blocks through the parser, then prints a track through
 * its template and reads the HTML back. Both tests judge the written file, not the parser's state.
 * Filled reuses the same file names under docs, so one call's output is still there when the next
 * call starts.
 */
#include <fstream>

#include "elements/fields/Fields.h"
#include "view/script/PrintedTrack.h"
#include "view/script/WithScripts.h"

namespace {

using testing::HasSubstr;

class Pages : public WithScripts {
protected:
    // The prefix is script that runs before the page's own blocks. A failed parse puts "!" before
    // whatever p.html holds by then.
    std::string Filled(const std::string& page, const char* prefix = "") {
        std::ofstream(docs / "p.hvgs") << page;
        const bool done =
            WithScripts::Pages().Parse((docs / "p.hvgs").c_str(), prefix, (docs / "p.html").c_str(), error);
        return (done ? "" : "!") + Contents(docs / "p.html");
    }
    static std::string Contents(const Path& file) {
        return (std::stringstream() << std::ifstream(file).rdbuf()).str();
    }
};

TEST_F(Pages, BlocksShareVariablesAndTheirOutputIsNeverRun) {
    // With t as "<@@", s becomes "<@@@[x;]@@@>", itself a block, yet it must arrive as plain text.
    EXPECT_EQ(Filled("a<@@@[ s = t + '@[x;]@' + '@@>'; ]@@@>b<@@@[ VarnoScript.Echo(s); ]@@@>\n<@@@[ open",
                     "t = '<@@';"),
              "ab<@@@[x;]@@@>\n<@@@[ open");
    // The text behind "!" is the previous page's result, so a failed parse leaves the old output
    // alone.
    EXPECT_EQ(Filled("<@@@[ function f() { }; ]@@@><@@@[ f(); ]@@@>"), "!ab<@@@[x;]@@@>\n<@@@[ open");
    EXPECT_STREQ(error, "Alone Functions not allowed");
}

TEST_F(Pages, APrintedTrackFillsTheTemplateAndItsNameIsEscaped) {
    std::string shown;
    view->Window().onStartWebNav = [&](const char* page) { shown = page; };
    TStringNomFitx::SetFolders(BUILD_DATA, BUILD_DATA, appdata.c_str(), docs.c_str(),
                               (raiz / "cache").c_str(), "");
    TVolGPS& track = Show<TVolGPS>(SavedTrack("<b>{H1}.trk"));
    view->Ejecuta_Comanda_Obj(CMD_PrintTrack, &track);
    EXPECT_THAT(messages, testing::IsEmpty());
    EXPECT_THAT(Contents(shown),
                testing::AllOf(HasSubstr("&lt;b>&#123;H1}"), HasSubstr("<img"), HasSubstr("<dd>")));
    EXPECT_TRUE(std::filesystem::exists(Path(shown).replace_filename("track.css")));

    EXPECT_FALSE(view->Tool<PrintedTrack>().HasChanged());
    track.TeModifique();
    EXPECT_TRUE(view->Tool<PrintedTrack>().HasChanged());

    track.nombre_corto = "Day 2";
    view->Ejecuta_Comanda_Obj(CMD_PrintTrack, &track);
    // Each pattern takes one picture and stops at the next tag, so map + graph demands two
    // adjacent pictures.
    const std::string map = "<img[^<]*", graph = map;
    EXPECT_THAT(Contents(shown), testing::ContainsRegex("<h1>Day 2</h1>" + map + graph + "<dl>"));

    // Without altitudes an altitude graph has nothing to draw and only the map remains, while
    // ground speed still gives both.
    for (TPuntVol& point : track.puntos.Block()) point.SetAltura(TPuntVol::kNoAltitude);
    track.TeModifique();
    for (const auto& [field, pictures] : {std::pair(CAMPO_Altitude, map), {CAMPO_GroundSpeed, map + graph}}) {
        Config->Campos.Graficas = DString() << int(field) << ",";
        view->Ejecuta_Comanda_Obj(CMD_PrintTrack, &track);
        EXPECT_THAT(Contents(shown), testing::ContainsRegex("<h1>Day 2</h1>" + pictures + "<dl>"));
    }
}

}  // namespace
