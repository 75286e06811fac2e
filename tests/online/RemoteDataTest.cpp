/*
 * Tests the tree of things to download, from providers through folders to items, against a local
 * server that answers with JSON from a map. Looking at the rows of a branch is what asks the
 * server for them, so it matters whether a page is changed before or after that. Downloads are
 * judged by the files in the user's folders and by what the view was told to show or open.
 */
#include "WithServices.h"
#include "elements/fields/Fields.h"
#include "elements/fields/TCampos.h"
#include "elements/fields/TValCampo.h"
#include "files/codecs/TCryptZKV.h"
#include "online/remote/TRemoteData.h"

using testing::ElementsAre;
using testing::HasSubstr;

namespace {

class RemoteData : public WithServices {
protected:
    void SetUp() override {
        WithServices::SetUp();
        SetHost("Web", server.Url());
    }

    // The first page whose key the address holds; "@" stands for the server.
    HttpReply Answer(const HttpRequest& request) {
        // The keys are tried in alphabetical order, not in the order written below. Each page is
        // copied, so the map keeps its "@" while the copy gets the server's address, known only
        // once the server runs.
        for (auto [key, page] : pages) {
            if (request.target.find(key) == std::string::npos) continue;
            for (size_t at; (at = page.find('@')) != page.npos;) page.replace(at, 1, server.Url());
            return {page};
        }
        return {"", 404};
    }

    static std::string List(const std::string& results) {
        return R"({"DownloadDataRestults": {"Results": [)" + results + "]}}";
    }
    // A question mark stands for a field that the element says it doesn't have.
    static std::string Text(TElementoGPS& e, TEnumCampo field) {
        TValCampo value;
        TParamsRetValCampo p;
        return e.Retorna_Val_Campo_Global2(field, value, p) ? value.texto.c_str() : "?";
    }

    // The & that ends some keys makes the id match as a whole: "providerDetailId=&" is the
    // provider's top level only. The lists hold entries that must not get through: a hidden
    // provider, one without an id, a number in place of an object, and a file name that climbs out
    // of its folder.
    std::map<std::string, std::string> pages = {
        {"type=providers",
         R"({"DownloadDataProviders": {"Providers": [{"Id": "hikes", "Name": "Hikes / walks"},
            {"Id": "Radars", "Name": "Cameras", "Hidden": true}, {"Id": "", "Name": "No id"}, 7]}})"},
        {"providerId=hikes&providerDetailId=&", R"({"DownloadDataRestults": {
            "Notifications": [{"Type": "error", "Title": "Snow", "Description": "Closed"}, {"Title": "Empty"}],
            "Results": [{"Id": "alps", "Name": "Alps", "Type": "Folder"}]}})"},
        {"providerDetailId=alps&",
         List(R"({"Id": "1", "Name": "Summit", "Type": "Track", "File": "alps/summit.gpx",
            "Url": "@/summit", "Size": 2097151, "CumClimb": "900 m", "Lat": 46.5, "Lon": 8.25},
            {"Id": "2", "Name": "Thief", "Type": "Track", "File": "../stolen.gpx", "Url": "@/summit", "Lat": 1})")},
        {"/summit", "<gpx/>"}};
    HttpServer server{[this](const HttpRequest& request) { return Answer(request); }};
};

TEST_F(RemoteData, TheTreeListsProvidersFoldersAndItems) {
    TRemoteData root(&view);
    // The hidden provider, the one without an id and the 7 are left out, and Dropbox is there
    // without the server having named it.
    ASSERT_THAT(Names(root), ElementsAre("Hikes / walks", "Dropbox"));
    EXPECT_THAT(server.Requests()[0].target,
                HasSubstr("&lat1=41.000000&lon1=2.000000&lat2=42.000000&lon2=3.000000"));
    TElementoGPS& hikes = Children(root)[0];
    // The second notification has nothing but a title and makes no row.
    ASSERT_THAT(Names(hikes), ElementsAre("Snow", "Alps"));
    EXPECT_EQ(Text(Children(hikes)[0], CAMPO_MapDescription), "Closed");
    TCampos shown;
    Children(hikes)[0].Obten_Campos_Props(shown);
    EXPECT_EQ(shown.Numero(), 1);
    const auto items = Children(Children(hikes)[1]);
    ASSERT_EQ(items.Numero(), 2);
    auto &summit = const_cast<TElementoGPS&>(items[0]), &other = const_cast<TElementoGPS&>(items[1]);
    // 2097151 is one byte less than 2048 KB. The size is cut, not rounded, and so reads 2047.
    EXPECT_EQ(Text(summit, CAMPO_ElementSize), "2047 KB");
    EXPECT_NEAR(summit.CoordPtr(-1)->Lon(), 8.25, 1e-6);
    // This item has a latitude but no longitude, and half a position is none.
    EXPECT_EQ(other.CoordPtr(-1), nullptr);
    EXPECT_EQ(summit.GetHeightOnTreeView(), 2.6);
    EXPECT_EQ(other.GetHeightOnTreeView(), 1);
    EXPECT_TRUE(root.Busca_Elemento_GPS(summit));

    // A number where an object belongs empties the list without making the refresh fail.
    pages["providerId=hikes&providerDetailId=&"] = R"({"DownloadDataRestults": 3})";
    EXPECT_TRUE(hikes.Refresh());
    EXPECT_THAT(Names(hikes), ElementsAre());
}

TEST_F(RemoteData, ATickDownloadsIntoTheUsersFolderAndNowhereElse) {
    TRemoteData root(&view);
    auto items = Children(Children(Children(root)[0])[1]);
    // Ticking the row is what downloads. The folder alps comes from the item's file name and is
    // made on the way.
    items[0].Visible_Modificado();
    const Path file = Folder("$(VarnoGPSTracks)") / "alps/summit.gpx";
    EXPECT_EQ(Lee(file), "<gpx/>");
    EXPECT_THAT(view.shown, ElementsAre(file.string()));
    EXPECT_TRUE(items[0].IsLoadChecked());
    EXPECT_THAT(view.openedWith, HasSubstr("/fromweb"));

    // The name ../stolen.gpx would land beside the tracks folder. The load is refused and nothing
    // is written there.
    EXPECT_FALSE(items[1].Load());
    EXPECT_FALSE(exists(Folder("$(VarnoGPSTracks)") / "../stolen.gpx"));
}

TEST_F(RemoteData, WhatTheUserHasMadeOfADownloadStays) {
    TRemoteData root(&view);
    auto items = Children(Children(Children(root)[0])[1]);
    const Path file = Folder("$(VarnoGPSTracks)") / "alps/summit.gpx",
               second = file.parent_path() / "summit-2.gpx";
    // The size given in the list. A body of another length counts as cut short, so the good pages
    // below are exactly this long.
    constexpr size_t kTold = 2097151;
    // A file that is still as it was downloaded may be replaced by a newer edition.
    for (const char edition : {'1', '2'}) {
        pages["/summit"] = std::string(kTold, edition);
        EXPECT_TRUE(items[0].Load());
        EXPECT_EQ(Lee(file)[0], edition);
    }
    // Three bytes instead of 2097151: the load fails and the earlier file stays whole.
    pages["/summit"] = "cut";
    EXPECT_FALSE(items[0].Load());
    EXPECT_EQ(Lee(file).size(), kTold);

    PutFile(file, "<gpx>mine</gpx>");
    pages["/summit"] = std::string(kTold, '3');
    // The user has changed the file, so the new edition goes beside it as summit-2.gpx. The second
    // load uses that name again and doesn't go on to a third.
    for (int again = 0; again < 2; again++) EXPECT_TRUE(items[0].Load());
    EXPECT_EQ(Lee(file), "<gpx>mine</gpx>");
    EXPECT_EQ(Lee(second)[0], '3');
    EXPECT_EQ(view.shown.back(), second.string());
    for (const char* answer : {"\n<!DOCTYPE HTML><title>Hotel</title>", "<html>"}) {
        pages["/summit"] = answer;
        EXPECT_FALSE(items[0].Load());
    }
    // Only the user's file and the second one are there: the failed loads have left nothing
    // behind.
    EXPECT_EQ(std::distance(std::filesystem::directory_iterator(file.parent_path()), {}), 2);
}

TEST_F(RemoteData, WithoutAServerOneRowSaysSo) {
    SetHost("Web", "maker.invalid:8080");
    TRemoteData root(&view);
    EXPECT_FALSE(root.CanDoObtenHijos_Adv_Delayed());
    EXPECT_THAT(Names(root), ElementsAre(HasSubstr("No server")));
}

TEST_F(RemoteData, RefusalsAndNonsenseAreErrors) {
    DownloadRemoteData client;
    DString error;
    pages["type=providers"] = "ERROR=Come back later";
    EXPECT_FALSE(client.DownloadDataProviders(error, false, nullptr));
    // What follows "ERROR=" is the server's own text and is passed on as it is.
    EXPECT_STREQ(error, "Come back later");
    pages["type=providers"] = "<html>";
    EXPECT_FALSE(client.DownloadDataProviders(error, false, nullptr));
    EXPECT_EQ(client.GetNumProviders(), 1);
}

TEST_F(RemoteData, BehindALogInPageTheTreeSaysSoAndTheNextRefreshAsksAgain) {
    TRemoteData root(&view);
    const std::string list = std::exchange(pages["type=providers"], "<html>");
    // The refresh is the step of the loop, so it runs after each look, and the second look is at
    // the answer to a new request.
    for (int opened = 0; opened < 2; opened++, root.Refresh())
        EXPECT_THAT(Names(root), ElementsAre(HasSubstr("can't be understood"), "Dropbox"));
    pages["type=providers"] = list;
    root.Refresh();
    EXPECT_THAT(Names(root), ElementsAre("Hikes / walks", "Dropbox"));
}

TEST_F(RemoteData, AListThatFailsIsAskedForOnceEachTimeItIsOpened) {
    TRemoteData root(&view);
    TElementoGPS& hikes = Children(root)[0];
    // Without its page the list is answered with 404.
    pages.erase("providerId=hikes&providerDetailId=&");
    for (const int opened : {1, 2}) {
        EXPECT_TRUE(hikes.CanDoObtenHijos_Adv_Delayed());
        hikes.bits.expandido = true;
        // Three looks at an open row send one request, and the failure folds the row again.
        // Opening it once more sends the next, so the total is 1 after the first round and 2 after
        // the second.
        for (int i = 0; i < 3; i++) EXPECT_THAT(Names(hikes), ElementsAre());
        EXPECT_FALSE(hikes.bits.expandido);
        const auto requests = server.Requests();
        EXPECT_EQ(std::ranges::count_if(
                      requests, [](auto& r) { return r.target.find("providerId=hikes") != r.target.npos; }),
                  opened);
    }
}

TEST_F(RemoteData, SpeedCamerasStayUntilNewOnesAreHere) {
    const Path folder = Folder("$(VarnoGPSRadarsDownload)");
    create_directories(folder);
    PutFile(folder / "old.csv", "old");
    // The list names /cams, but that page doesn't exist yet. The first download therefore fails
    // after the list has been read, and the old file must survive it.
    pages["providerId=Radars"] =
        List(R"({"Id": "1", "Name": "n", "Type": "Radars", "File": "new.csv", "Url": "@/cams"})");
    TRemoteData root(&view);
    DString error;
    EXPECT_FALSE(root.DownloadRadars(error));
    EXPECT_EQ(Lee(folder / "old.csv"), "old");

    pages["/cams"] = "new";
    EXPECT_TRUE(root.DownloadRadars(error));
    EXPECT_EQ(Lee(folder / "new.csv"), "new");
    // The old file goes only now that the new one is in place.
    EXPECT_FALSE(exists(folder / "old.csv"));
}

TEST_F(RemoteData, AProductListIsDecipheredWithTheServiceKey) {
    SetHost("ServiceKey", "a key");
    TCryptZKV cipher("TwoFish");
    cipher.Carga_Llave("a key");
    DString list, error;
    // Built in two pieces around the server's address and enciphered with the key given to the
    // setting above, which is the one that deciphers it.
    cipher.Encripta(DString(R"({"Products": [{"Links": [{"Type": "Track", "File": "a.gpx", "Url": ")")
                        << server.Url("/summit").c_str() << "\"}]}]}",
                    list);
    EXPECT_TRUE(DownloadRemoteData(&view).DownloadFilesAndRegister(list, error, nullptr));
    EXPECT_THAT(view.shown, ElementsAre((Folder("$(VarnoGPSTracks)") / "a.gpx").string()));
    // The key may not stand in the settings file as plain text.
    EXPECT_THAT(Ini(), testing::Not(HasSubstr("a key")));
}

}  // namespace
