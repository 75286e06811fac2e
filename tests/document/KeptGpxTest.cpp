// GPX files of other programs that are changed in one place and saved over themselves.
#include <gmock/gmock.h>

#include <regex>

#include "WithDocument.h"
#include "elements/attachments/TContenedor.h"

using testing::HasSubstr;

namespace {

// Writes a document in which each element has a value of its own. What only one of the two versions has is
// marked with it.
class EveryElement {
public:
    explicit EveryElement(bool version10) : version10_(version10) {}

    std::string Document(const std::string& body) {
        const std::string number = version10_ ? "0" : "1";
        std::string text = "<gpx xmlns='http://www.topografix.com/GPX/1/" + number +
                           "' xmlns:x='http://x.invalid/1' version='1." + number + "' creator='Other'>";
        const std::string about =
            "name desc 0:author 0:email 1:person 1:copyright link time keywords bounds 1:ext";
        text += version10_ ? Elements(about) : "<metadata>" + Elements(about) + "</metadata>";
        return text + body + Elements("1:ext") + "</gpx>";
    }
    std::string Line(const char* tag, const std::string& points) {
        return Open(tag) + Elements("name cmt desc src link number 1:type ext") + points + Close(tag);
    }
    std::string Segment(const std::string& points) {
        return "<trkseg>" + points + Elements("1:ext") + "</trkseg>";
    }
    // `without`: elements that it lacks. `name`: else it has one of its own.
    std::string Point(const std::string& tag, double latitude, const char* name = nullptr,
                      const std::string& without = "") {
        char place[64];
        std::snprintf(place, sizeof place, " lat='%.*f' lon='2.000000%s'>", tag == "trkpt" ? 6 : 7, latitude,
                      tag == "trkpt" ? "" : "0");
        std::string elements = "ele time ";
        if (tag == "trkpt") elements += "0:course 0:speed ";
        elements +=
            "magvar geoidheight name cmt desc src link sym type fix sat hdop vdop pdop ageofdgpsdata "
            "dgpsid ext";
        return "<" + tag + place + Elements(elements, name, without) + Close(tag.c_str());
    }

private:
    static std::string Open(const std::string& tag) { return "<" + tag + ">"; }
    static std::string Close(const std::string& tag) { return "</" + tag + ">"; }

    std::string Elements(const std::string& names, const char* name = nullptr,
                         const std::string& without = "") {
        std::istringstream words(names);
        std::string text;
        for (std::string word; words >> word;) {
            const bool marked = word[1] == ':';
            if (marked && (word[0] == '0') != version10_) continue;
            const std::string tag = marked ? word.substr(2) : word;
            if ((" " + without + " ").find(" " + tag + " ") == std::string::npos)
                text += name && tag == "name" ? Open(tag) + name + Close(tag) : Element(tag);
        }
        return text;
    }
    std::string Element(const std::string& tag) {
        const std::string n = std::to_string(++count_);
        if (tag == "ext") {
            const std::string own = "<x:own a='" + n + "'><x:in>" + n + "</x:in></x:own>";
            return version10_ ? own : "<extensions>" + own + "</extensions>";
        }
        if (tag == "link" && version10_)
            return "<url>http://a.invalid/" + n + "</url><urlname>u" + n + "</urlname>";
        if (tag == "link")
            return "<link href='http://a.invalid/" + n + "'><text>t" + n + "</text><type>a/" + n +
                   "</type></link><link href='b" + n + ".html'><type>b/" + n + "</type></link><link href='c" +
                   n + ".html'/>";
        if (tag == "person")
            return "<author><name>n" + n + "</name><email id='i" + n + "' domain='d.invalid'/><link href='p" +
                   n + "'><text>t</text></link></author>";
        if (tag == "copyright")
            return "<copyright author='a" + n + "'><year>2021</year><license>l" + n +
                   "</license></copyright>";
        if (tag == "bounds") return "<bounds maxlat='60' maxlon='9' minlat='10' minlon='1'/>";
        constexpr std::string_view kFigures =
            " ele course speed magvar geoidheight hdop vdop pdop ageofdgpsdata number dgpsid ";
        std::string value = tag + n;
        if (tag == "time")
            value = "2021-03-05T" + std::to_string(10 + count_ % 10) + ":00:0" + n.back() + "Z";
        if (tag == "fix") value = "dgps";
        if (tag == "sat") value = std::to_string(count_ % 12);
        if (kFigures.find(" " + tag + " ") != kFigures.npos)
            value = n + (tag == "number" || tag == "dgpsid" ? "" : ".5");
        return Open(tag) + value + Close(tag);
    }

    const bool version10_;
    int count_ = 0;
};

class KeptGpx : public WithDocument {
protected:
    const Path file = raiz / "trip.gpx";

    TElementoGPS& OpenFile(const Path& name) {
        TElementoGPS* const e = document->Abrir_Perfil_xml(name.c_str(), error, nullptr);
        if (!e) throw std::runtime_error(error.c_str());
        return *e;
    }
    // In one form whoever has written it, an element a line; without what is the program's own.
    std::string Canonical() const {
        const Path form = raiz / "canonical";
        EXPECT_EQ(std::system(("xmllint --noblanks --c14n " + file.string() + " >" + form.string()).c_str()),
                  0);
        const std::string text =
            std::regex_replace(Lee(form), std::regex("<varnogps[^>]*>[^<]*</varnogps>"), "");
        return std::regex_replace(text, std::regex("><"), ">\n<");
    }
};

TEST_F(KeptGpx, HoldsAllThatItHeldBesideTheNameThatWasChanged) {
    constexpr double kCarPark = 41.003, kHut = 41.005, kPeak = 41.006;  // which lose no digit
    for (const bool version10 : {false, true}) {
        EveryElement every(version10);
        const auto points = [&](const char* tag) {
            return every.Point(tag, kCarPark) + every.Point(tag, kHut) + every.Point(tag, kPeak);
        };
        const std::string waypoints =
            every.Point("wpt", kHut, "Hut") + every.Point("wpt", kCarPark, "Car park");
        const std::string stops = every.Point("rtept", kCarPark, "Car park", "cmt desc link sym type") +
                                  every.Point("rtept", kHut, "Hut", "cmt desc link sym type ele time");
        const auto track = [&] {
            return every.Line("trk", every.Segment(points("trkpt")) + every.Segment(points("trkpt")));
        };
        const auto route = [&] { return every.Line("rte", points("rtept")); };
        for (const auto& [what, body] : std::vector<std::pair<const char*, std::string>>{
                 {"all", waypoints + every.Point("wpt", kCarPark) + route() + route() + track() + track()},
                 {"waypoints", waypoints},
                 {"a track with waypoints", waypoints + track()},
                 {"a route with its stops", waypoints + every.Line("rte", stops)}}) {
            SCOPED_TRACE(std::string(what) + (version10 ? ", 1.0" : ", 1.1"));
            PutFile(file, every.Document(body));
            const std::string before = Canonical();
            TElementoGPS& opened = OpenFile(file);
            VectorP<TElementoGPS> all(10, 10, false);
            opened.Tipo() == OBJ_ElementSet ? void(opened.ObtenHijos_Adv(all, nullptr))
                                            : void(all.Anyade(opened));
            for (TElementoGPS& e : all)
                for (TBaliza& waypoint : static_cast<TBalizasBase&>(e))
                    if (waypoint.nombre == "Hut") waypoint.nombre = "Shelter", waypoint.TeModifique();
            EXPECT_TRUE(ElemsIO.Guarda_Elemento(opened));
            EXPECT_EQ(Canonical(), std::regex_replace(before, std::regex(">Hut<"), ">Shelter<"));
            EXPECT_THAT(messages, testing::IsEmpty());
            opened.DeleteElement(&opened, 1);
        }
    }
}

TEST_F(KeptGpx, ListsAWaypointWhereItWasMovedAlongTheTrack) {
    PutFile(file,
            "<gpx><wpt lat='41.0031' lon='2'><name>Hut</name></wpt><trk><trkseg><trkpt lat='41.003' lon='2'/>"
            "<trkpt lat='41.005' lon='2'/><trkpt lat='41.006' lon='2'/></trkseg></trk></gpx>");
    auto& track = dynamic_cast<TVolGPS&>(OpenFile(file));
    ASSERT_TRUE(track.RetoraBalizaPunto(0));
    TPuntoCoord to = track.puntos[1].Coord;
    ASSERT_TRUE(track.Desplaza_a(to, 0, DESPL_Normal));
    EXPECT_TRUE(ElemsIO.Guarda_Elemento(track));
    EXPECT_THAT(Lee(file), HasSubstr("<wpt lat=\"41.0050000\""));
}

TEST_F(KeptGpx, NamesAttachedFilesFromItsOwnFolder) {
    const Path folder = raiz / "walks", moved = raiz / "moved";
    PutFile(folder / "photos/hut.jpg", "");
    PutFile(raiz / "up.jpg", "");
    const std::string points = "<trkseg><trkpt lat='41' lon='2'/><trkpt lat='41.1' lon='2'/></trkseg></trk>";
    for (const char* content : {"<wpt lat='41' lon='2'/>", "<rte><rtept lat='41' lon='2'/></rte>", "<trk>"}) {
        PutFile(folder / "a.gpx",
                std::string("<gpx>") + content + (content[1] == 't' ? points : "") + "</gpx>");
        TElementoGPS& opened = OpenFile(folder / "a.gpx");
        TElementoGPS& owner = opened.Tipo() == OBJ_Track ? opened : *opened.ElemN(0);
        for (const Path& attached : {folder / "photos/hut.jpg", raiz / "up.jpg"})
            owner.CreateContenedor(nullptr)->Anyade_Archivo(attached.c_str(), "", TipoCont_Default);
        EXPECT_TRUE(ElemsIO.Guarda_Elemento_Directo((folder / "a.gpx").c_str(), opened));
        const std::string saved = Lee(folder / "a.gpx");
        EXPECT_THAT(saved, HasSubstr("a photos/hut.jpg,0"));
        EXPECT_THAT(saved, HasSubstr("a " + (raiz / "up.jpg").string() + ",0"));
        opened.DeleteElement(&opened, 1);

        std::filesystem::rename(folder, moved);
        TElementoGPS& again = OpenFile(moved / "a.gpx");
        TElementoGPS& heir = again.Tipo() == OBJ_Track ? again : *again.ElemN(0);
        EXPECT_STREQ(heir.GetContenedor(-1)->fitxers[0].nombre, (moved / "photos/hut.jpg").c_str());
        again.DeleteElement(&again, 1);
        std::filesystem::rename(moved, folder);
    }
}

}  // namespace
