// What goes to and comes from the services that tracks are shared with.
#include <thread>

#include "files/markup/CJSON.h"
#include "formats/WithFormats.h"
#include "online/TrackProviders.h"
#include "support/TestServer.h"
#include "tracks/fields/TrackProviderFiles.h"

namespace {

using Sharing = WithFormats;

TEST_F(Sharing, TheReportHoldsFilesAndFigures) {
    TVolGPS track;
    FillStraight(track, 11);
    track.piloto = "Ann \"A\"";
    // The graph comes back as the hex of its bytes, so 0x0A 0xFF gives 0AFF, while the track file
    // is compressed with zlib before it is written as hex, which the Python line below undoes.
    const TStringNomFitx file = files.Set("a.trk", "text"), graph = files.Set("a.png", "\x0A\xFF");
    ASSERT_TRUE(track.Guarda_JSON_REPORT(files / "a.json", file, "club", graph, file, error));
    // Eleven points make ten steps, so 100 seconds and 1000 metres mean 10 seconds and 100 metres
    // a step.
    EXPECT_EQ(Run("jq -c '.Track | [.graph, .provider, .general.user_name, .datetime.duration, .units.speed, "
                  "(.distances.projected_distances | round), .trackpoints.points_number]' a.json"),
              R"(["0AFF","club","Ann \"A\"",100,"m/s",1000,11])"
              "\n");
    EXPECT_EQ(Run("jq -r .Track.track_file a.json | python3 -c 'import zlib; "
                  "print(zlib.decompress(bytes.fromhex(input())))'"),
              "b'text'\n");
    EXPECT_FALSE(track.Guarda_JSON_REPORT(files / "a.json", files / "none", "club", graph, file, error));
    EXPECT_EQ(TVolGPS::Get_Descripciones()->GetObjectItem("Track")->GetArraySize(), 10);
}

TEST_F(Sharing, AFailedRequestKeepsTheListOfProviders) {
    std::string list;
    int asked = 0;
    // The handler takes list by reference because its text contains the server's own address,
    // known once the server runs. Icon requests don't raise asked, so the first list request
    // succeeds and later ones get 503.
    HttpServer server([&](const HttpRequest& request) {
        return request.target == "/i.png" ? HttpReply{"icon"}
               : ++asked == 1             ? HttpReply{list}
                                          : HttpReply{"down", 503};
    });
    list = R"({"TrackProviders":{"Providers":[{"Name":"../A","Id":"7","Image":")" + server.Url("/i.png") +
           R"("}]}})";
    const auto waitFor = [](auto done) {
        for (int i = 0; i < 2000 && !done(); i++) std::this_thread::sleep_for(std::chrono::milliseconds(5));
        return done();
    };
    const std::string host = server.Url();
    RequestTrackProviders(host.c_str());
    // The slash of the name ../A becomes an underscore, which keeps the icon inside the
    // trackproviders folder.
    ASSERT_TRUE(waitFor([&] { return std::filesystem::exists(folder + "/trackproviders/rtpfi.._A7.png"); }));
    EXPECT_THAT(server.Requests()[0].target, testing::EndsWith("&Device_product=VarnoGPS&lang=0"));

    RequestTrackProviders(host.c_str());
    RequestTrackProviders(host.c_str());  // begins once the one before has ended
    // Requests one and two were the list and its icon. When the fourth arrives, the third has
    // already been answered with 503 and dealt with, so a list spoilt by it would show here.
    ASSERT_TRUE(waitFor([&] { return server.Requests().size() >= 4; }));
    EXPECT_EQ(std::filesystem::file_size(TrackProvidersFile().c_str()), list.size());
}

}  // namespace
