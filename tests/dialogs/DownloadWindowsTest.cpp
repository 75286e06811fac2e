/*
 * Tests the windows that wait for a download against local servers whose answers the test
 * controls. InForm scripts run while a window is open and keep its events going through RunUntil,
 * so that the transfer can proceed and the window can close.
 */
#include <gmock/gmock.h>
#include <wx/app.h>

#include <semaphore>

#include "dialogs/TForm_Esperar_URL.h"
#include "dialogs/maps/TForm_DescargadorMapasInternet.h"
#include "geo/positions/TRectCoord.h"
#include "settings/TConfig.h"
#include "support/TestServer.h"
#include "support/WithForms.h"

namespace {

using DownloadWindows = WithForms;

// Handles pending events about every 10 ms until the condition holds, and gives up after 2000
// rounds, at least 20 seconds, so a hanging download fails the checks instead of blocking the run.
void RunUntil(const std::function<bool()>& done) {
    for (int i = 0; i < 2000 && !done(); i++, wxMilliSleep(10)) wxTheApp->Yield(true);
}

TEST_F(DownloadWindows, AnAddressIsFetchedOrItsFailureShown) {
    std::counting_semaphore<> mayAnswer(0);  // once the window stands
    HttpServer server([&](const HttpRequest& r) {
        mayAnswer.try_acquire_for(std::chrono::seconds(20));
        return HttpReply{"hello", r.target == "/here" ? 200 : 404};
    });
    TForm_Esperar_URL form;
    DString text;
    for (const bool there : {true, false}) {
        InForm<TForm_Esperar_URL>([&](auto& shown) {
            mayAnswer.release();
            RunUntil([&] { return !shown.wxDialog::IsShown(); });
        });
        EXPECT_EQ(form.Descarga_URL_Str(server.Url(there ? "/here" : "/gone").c_str(), text, "Wait"), there);
        EXPECT_STREQ(text, "hello");
    }
    EXPECT_THAT(messages, testing::ElementsAre(testing::HasSubstr("(HTTP 404)")));
}

TEST_F(DownloadWindows, ClosingStopsTheDownloadOfElevations) {
    // Accepts the connection and never replies, so only closing the window can end the download.
    // The single connection counted below shows that nothing was tried again.
    TcpServer silent([](Connection& client) { client.ReadUntil("never"); });
    Config->SetValorStr("Hosts", "TilesSRTM3", DString("http://127.0.0.1:") << silent.Port());
    InForm<TForm_DescargadorMapasInternet>([&](auto& form) {
        Press(form, "BotonDescargar");
        RunUntil([&] { return silent.Connections() > 0; });
    });
    TRectCoord area;
    area.Importa_LatLon84(2.2, 42.4, 2.4, 42.6);
    TStringNomFitx file;
    EXPECT_FALSE(TForm_DescargadorMapasInternet().Ejecuta(MAPS_Finest, area, file));
    EXPECT_EQ(silent.Connections(), 1);
    EXPECT_TRUE(messages.empty());
}

}  // namespace
