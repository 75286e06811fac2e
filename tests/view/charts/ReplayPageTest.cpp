/*
 * Exports tracks as a web page that replays them, by the view's save command or straight through
 * TPaginaAnimacion, and looks for expected fragments in the written HTML. Create turns flights,
 * given as positions with their seconds, into arrays sampled at an even step. Two tests also run a
 * script in a browser and compare what its first alert() says.
 */
#include "charts/web/TPaginaAnimacion.h"
#include "commands/Commands.h"
#include "view/charts/WithPhotos.h"

using testing::AllOf, testing::HasSubstr;

namespace {

using ReplayPage = WithPhotos;

TEST_F(ReplayPage, ItPlaysInABrowserAfterItsFolderIsMoved) {
    TVolGPS& track = Show<TVolGPS>(SavedTrack("t.trk", 400));
    track.piloto = "<script>alert(1)</script> Muñoz";
    std::filesystem::create_directory(docs / "Site");
    view->Ejecuta_Comanda(CMD_SaveAsWebPage, false, (docs / "Site/Día #1.html").c_str());
    EXPECT_THAT(messages, testing::IsEmpty());
    EXPECT_THAT(Bytes(docs / "Site/Día #1.html"),
                AllOf(HasSubstr("&#60;/script&#62; Mu&#241;oz"), HasSubstr("title=\"Start animation\"")));
    const std::string gif = Bytes(docs / "Site/a2_green.gif");
    TDibIG icon;
    ASSERT_TRUE(ReadGif({reinterpret_cast<const uint8_t*>(gif.data()), gif.size()}, icon, error));
    EXPECT_TRUE(icon.Tiene_Alphas());

    // The page has to find its pictures by relative paths, as the folder it was written to no
    // longer exists.
    std::filesystem::rename(docs / "Site", docs / "moved");
    // The first alert() ends the browser, so it waits until the replay has moved on by a sample.
    // The items are evaluated in order: visibility is read before the comma expression sends the
    // sprite to 40000 and hides it, and the last item shows that a hidden sprite does not stretch
    // the page.
    const std::string script =
        "const first = sp[0].offsetTop; doFf(); doToggleLoop(); doChangeSpeed(50); const then = "
        "iCurrentSample;"
        "setInterval(() => iCurrentSample > then && alert([imgImagen.width, sp[0].offsetTop < first, "
        "sp[0].style.visibility, (x[0].fill(40000), doShowSprites(false), sp[0].style.visibility),"
        "txtTime.value.includes(\"2023\"),"
        "document.documentElement.scrollWidth < 40000]), 50);";
    EXPECT_EQ(
        Output(WATCH_PAGE " '" + (docs / "moved/Día #1.html").string() + "' '" + script + "' 2>/dev/null"),
        "1000,true,visible,hidden,true,true");
    if (const char* folder = getenv("PICTURES"))
        std::filesystem::copy(docs / "moved", Path(folder) / "replay");
}

TEST_F(ReplayPage, WhoFliesSideBySideDoesSoWhateverTimeZonesTheFilesName) {
    Show<TVolGPS>(SavedTrack("a.trk"));
    Show<TVolGPS>(SavedTrack("b.trk")).Set_Hora_Local(hora_local_global - 7200, true);
    view->Ejecuta_Comanda(CMD_SaveAsWebPage, false, (docs / "p.html").c_str());
    const std::string page = Bytes(docs / "p.html");
    const auto pixels = [&](const std::string& name) {
        const size_t start = page.find(name) + name.size();
        return page.substr(start, page.find(';', start) - start);
    };
    // Were the name missing, npos + 7 would wrap to 6 and both slices would be equal, so the array
    // is looked for first.
    EXPECT_THAT(pixels("x[0] = "), HasSubstr("new Array ("));
    EXPECT_EQ(pixels("x[0] = "), pixels("x[1] = "));
}

TEST_F(ReplayPage, LongFlightsHaveLongerSteps) {
    TPaginaAnimacion page;
    // 36000 s over 3000 samples makes steps of 12 s; 1200 pixels in 120 s give 120 after one step
    // and 240 after two. The second flight has a single point, lasts no time and gets -1.
    page.Anyade_Vuelo({"", "", {{{0, 0}, 0}, {{1200, 600}, 120}, {{5, 5}, 36000}}});
    page.Anyade_Vuelo({"", "", {{{7, 7}, 12}}});
    ASSERT_TRUE(page.Create((docs / "p.html").c_str(), error)) << error.c_str();
    for (const char* part : {"iMillisecondsBetweenSamples = 12000;", "iSamplesPerTrack = 3000;",
                             "x[0] = new Array (0,0,120,240,", "y[1] = new Array (-1,-1,-1,"})
        EXPECT_THAT(Bytes(docs / "p.html"), HasSubstr(part));
    EXPECT_FALSE(page.Create((docs / "p.html/below.html").c_str(), error));

    view->Cambia_Idioma(1);
    EXPECT_TRUE(page.Create((docs / "p.html").c_str(), error)) << error.c_str();
    view->Cambia_Idioma(0);
    EXPECT_THAT(Bytes(docs / "p.html"), HasSubstr("title=\"Iniciar la animaci&#243;n\""));
}

TEST_F(ReplayPage, AllFlightsStartTogetherAndLand) {
    constexpr double kDay = 86400;
    const auto page = [&](double second, double lasts) {
        TPaginaAnimacion made;
        made.Imagen_JPEG("nod.gif");
        made.Anyade_Vuelo({"", "", {{{0, 0}, kDay}, {{20, 0}, kDay + 20}, {{45, 9}, kDay + 45}}});
        // Two points share a second. With lasts = 30 the place at 10 s is 6 + 2 * 10 / 30 = 6.67,
        // written as 6. With lasts = 0 the flight has no duration and its array holds nothing but
        // -1.
        made.Anyade_Vuelo({"", "", {{{5, 0}, second}, {{6, 0}, second}, {{8, 0}, second + lasts}}});
        EXPECT_TRUE(made.Create((docs / "p.html").c_str(), error)) << error.c_str();
        return Bytes(docs / "p.html");
    };
    const std::string of_other_days = page(9 * kDay, 30);
    EXPECT_EQ(Output(WATCH_PAGE " '" + (docs / "p.html").string() +
                     "' 'doPause(); goToSample(3); alert(txtTime.value)' 2>/dev/null"),
              "00:00:30");  // their clocks differ
    const std::string one_timeless = page(0, 0);
    for (const std::string& text : {of_other_days, one_timeless})
        EXPECT_THAT(text, HasSubstr("x[0] = new Array (0,0,10,20,30,40,45,-1);"));
    EXPECT_THAT(of_other_days, HasSubstr("x[1] = new Array (5,5,6,7,8,-1,-1,-1);"));
    EXPECT_THAT(one_timeless, HasSubstr("x[1] = new Array (-1,-1,-1,-1,-1,-1,-1,-1);"));
}

}  // namespace
