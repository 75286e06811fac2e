/*
 * Exercises sets of GPS elements, the containers that hold the waypoints, routes, tracks and maps
 * of one opened file. The tests write small GPX or KML texts to disk, open them through the
 * document, then move, rename, delete or save members. Results are checked from several sides: the
 * set's own children, the document's collections by kind, and the text written back. A recurring
 * rule is that a member belongs both to its set and to the document's collection of its kind, so a
 * change through either must show in the other.
 */
#include "WithDocument.h"
#include "document/TLoadedElements.h"
#include "elements/fields/Fields.h"
#include "elements/fields/TValCampo.h"
#include "formats/gpx/KeptGpx.h"
#include "maps/mapset/TCjtoCharts.h"

class Sets : public WithDocument {
protected:
    const Path file = raiz / "trip.gpx";

    // Opens a file with two waypoints, one route and one track. The reference cast throws
    // std::bad_cast if the result is no set, so the text must keep more than one element: a file
    // with a single one opens as that element itself.
    TConjuntoElemsGPS& OpenTrip() {
        PutFile(file, R"(<gpx version="1.1" xmlns="http://www.topografix.com/GPX/1/1">
<wpt lat="41" lon="2"><name>Hut</name></wpt><wpt lat="41.1" lon="2"><name>Peak</name></wpt>
<rte><name>Plan</name><rtept lat="41" lon="2"/><rtept lat="41.1" lon="2"/></rte>
<trk><name>Up</name><trkseg><trkpt lat="41" lon="2"/><trkpt lat="41.001" lon="2"/></trkseg></trk></gpx>)");
        return dynamic_cast<TConjuntoElemsGPS&>(*document->Abrir_Perfil_xml(file.c_str(), error, nullptr));
    }
    int Reported(TTipoObjetoGPS kind) {
        VectorP<TElementoGPS> found(5, 5, false);
        document->ObtenTodosElemsTipo(found, kind);
        return found.Numero();
    }
    // Lets GDAL's ogrinfo count a layer of the saved file, so the check doesn't rest on the
    // program's own reader. The tool must be on the path, and as the command is split at blanks,
    // neither path may contain one.
    int FeaturesByGdal(const char* layer) {
        const Path listing = raiz / "listing";
        EXPECT_EQ(
            std::system(("ogrinfo -so " + file.string() + " " + layer + " >" + listing.string()).c_str()), 0);
        return DString(Lee(listing).c_str()).GetParam("Feature Count: ", "\n").atoi();
    }
};

TEST_F(Sets, ATrackDraggedInIsSavedWithAllInTheOneFile) {
    TConjuntoElemsGPS& set = OpenTrip();
    EXPECT_FALSE(set.Modificado());
    EXPECT_EQ(Names(document->Loaded()), "trip.gpx");
    EXPECT_EQ(document->Busca_Elemento_GPS_nom(file.c_str()), &set);
    TVolGPS& track = Open(NewTrack(raiz / "down.trk"));
    KeepGpxName(track, "ACTIVE LOG");
    // The name is read before and after the move because the answer depends on the parent: the
    // file name while the track stands alone, the kept GPX name once it is in the set.
    DString ownName, name;
    track.Nom__Elemento(ownName);
    ASSERT_TRUE(set.Aceptas_Drag(track, false) && track.ChangeParent(set));
    track.Nom__Elemento(name);
    EXPECT_EQ(ownName, "down.trk");
    EXPECT_EQ(name, "ACTIVE LOG");  // as in the file that it gets into
    EXPECT_TRUE(document->Busca_Vuelo(&track));
    EXPECT_EQ(Reported(OBJ_Track), 2);
    TValCampo value;
    EXPECT_TRUE(set.Retorna_Val_Campo_Global1(CAMPO_TracksNumberOfPoints, value, true, false));
    EXPECT_EQ(value.texto, "7");
    EXPECT_TRUE(set.Retorna_Val_Campo_Global1(CAMPO_WaypointsCount, value, true, false));
    EXPECT_EQ(value.texto, "2");  // without those of the route

    // Marks the set as modified so that there is something to save; the single message below
    // covers the set together with the track dragged into it.
    set.TeModifique();
    EXPECT_TRUE(document->Guarda_Vuelos_Preguntando(true));
    EXPECT_EQ(messages.size(), 1u);
    EXPECT_FALSE(set.Modificado() || track.Modificado() || std::filesystem::exists(raiz / "down.trk"));
    EXPECT_NE(Lee(file).find("<name>ACTIVE LOG</name>"), std::string::npos);
    EXPECT_EQ(FeaturesByGdal("tracks"), 2);
    EXPECT_EQ(FeaturesByGdal("routes"), 1);
    EXPECT_EQ(FeaturesByGdal("waypoints"), 2);
}

TEST_F(Sets, AFileKeepsItsOwnHeadWhateverComesAndGoes) {
    const auto open = [&](const char* name) -> TConjuntoElemsGPS& {
        const Path path = raiz / (name + std::string(".gpx"));
        PutFile(path,
                "<gpx version=\"1.1\"><metadata><desc>" + std::string(name) + R"('s tour</desc></metadata>
<rte><name>A</name><rtept lat="41" lon="2"/></rte><rte><name>B</name><rtept lat="41" lon="2"/></rte></gpx>)");
        return dynamic_cast<TConjuntoElemsGPS&>(*document->Abrir_Perfil_xml(path.c_str(), error, nullptr));
    };
    TConjuntoElemsGPS &eva = open("Eva"), &franz = open("Franz");
    // Each round deletes one of Franz's routes and moves one of Eva's over, always at index 0,
    // which relies on both steps shrinking the list at once. Franz goes 2, 1, 2, 1, 2 and never
    // runs empty, while Eva goes 2, 1, 0 and is saved without any element, yet must keep its
    // description.
    for (int i = 0; i < 2; i++) {
        delete franz.ElemN(0);
        ASSERT_TRUE(eva.ElemN(0)->ChangeParent(franz));
    }
    for (TConjuntoElemsGPS* set : {&eva, &franz})
        ASSERT_TRUE(set->GravateComo(set->nombre, error, nullptr, nullptr)) << error.c_str();
    EXPECT_NE(Lee(raiz / "Eva.gpx").find("Eva's tour"), std::string::npos);
    EXPECT_NE(Lee(raiz / "Franz.gpx").find("Franz's tour"), std::string::npos);
}

TEST_F(Sets, LinksLeadToTheSameFilesFromWhereverItIsSaved) {
    // Collects the href values in file order, each followed by a blank, which is why the expected
    // strings end in one. The search resumes at the start of the value just read, so it can't find
    // the same attribute twice.
    const auto linksOf = [](const Path& saved) {
        std::string links, text = Lee(saved);
        for (size_t at = 0; (at = text.find("href=\"", at)) != text.npos;) {
            at += std::strlen("href=\"");
            links += text.substr(at, text.find('"', at) - at) + " ";
        }
        return links;
    };
    const std::string known =
        "a.html a%20b.jpg ../up.txt https://example.org/x.html old/c.pdf?x#y my/d.jpg e.html f.jpg ";
    std::filesystem::create_directories(raiz / "my trips/new");
    PutFile(raiz / "my trips/trip.gpx",
            R"(<gpx version="1.1" xmlns="http://www.topografix.com/GPX/1/1"><metadata><link href="a.html"/>
</metadata><wpt lat="41" lon="2"><link href="a%20b.jpg"><text>Hut</text></link><link href="../up.txt"/></wpt>
<wpt lat="41" lon="2"><link href="https://example.org/x.html"/></wpt>
<rte><name>Plan</name><rtept lat="41" lon="2"><link href="old/c.pdf?x#y"/></rtept><rtept lat="41" lon="2"/></rte>
<trk><name>Up</name><link href="my/d.jpg"/><link href="e.html"/><trkseg><trkpt lat="41" lon="2">
<link href="f.jpg"/></trkpt><trkpt lat="41" lon="2"/></trkseg></trk></gpx>)");
    TElementoGPS& set = *document->Abrir_Perfil_xml((raiz / "my trips/trip.gpx").c_str(), error, nullptr);
    const auto save = [&](const Path& name) {
        EXPECT_TRUE(ElemsIO.Guarda_Elemento_Directo((raiz / name).c_str(), set));
        return linksOf(raiz / name);
    };
    // One folder deeper, each relative link gains a "../", so "../up.txt" becomes "../../up.txt".
    // The absolute address stays as it is, and the query and fragment after c.pdf are kept.
    EXPECT_EQ(save("my trips/new/a.gpx"),
              "../a.html ../a%20b.jpg ../../up.txt https://example.org/x.html ../old/c.pdf?x#y ../my/d.jpg "
              "../e.html ../f.jpg ");
    // Here "Hut" is only the text of a link, so finding it shows that rewriting the address keeps
    // the rest of the link.
    EXPECT_NE(Lee(raiz / "my trips/new/a.gpx").find("Hut"), std::string::npos);
    // Saved above the original folder, links gain "my%20trips/" with the blank encoded, while the
    // one to up.txt loses its "../" since that file now lies beside the GPX.
    EXPECT_EQ(save("b.gpx"),
              "my%20trips/a.html my%20trips/a%20b.jpg up.txt https://example.org/x.html "
              "my%20trips/old/c.pdf?x#y my%20trips/my/d.jpg my%20trips/e.html my%20trips/f.jpg ");
    save("my trips/new/copy.kml");  // an export leaves the element where it was
    EXPECT_FALSE(ElemsIO.Guarda_Elemento_Directo((raiz / "none/a.gpx").c_str(), set));
    // Comes after the export and the failed save, to show that neither changed the place the links
    // are reckoned from: back in the first folder they read as at the start.
    EXPECT_EQ(save("my trips/c.gpx"), known);
}

TEST_F(Sets, MembersAreInTheirCollectionExactlyWhileInTheSet) {
    TConjuntoElemsGPS& set = OpenTrip();
    TConjuntoElemsGPS* nested = set.CreaNuevo();
    EXPECT_EQ(document->ElementSets().CreaNuevo()->nombre.nom_fitx_ext(), "New set 1.gpx");
    TVolGPS& deep = Open(NewTrack("deep.trk"));
    ASSERT_TRUE(deep.ChangeParent(*nested));
    // The direct parent is the inner set, but the element that stands for the file is the
    // outermost one.
    EXPECT_EQ(document->ElementSets().GetPadre2(&deep), nested);
    EXPECT_EQ(deep.GetPersistentElem(), &set);
    // Emptying the collection spares tracks that belong to a set: Up and the one in the nested set
    // are both still reported.
    document->Tracks().Vacia();
    EXPECT_EQ(Reported(OBJ_Track), 2);

    // Hiding the inner set hides the track in it too, so of the two tracks only one is painted.
    nested->bits.visible = false;
    VectorP<TElementoGPS> painted(5, 5, false);
    document->GetElemsPintar(OBJ_Track, painted);
    EXPECT_EQ(painted.Numero(), 1);

    delete &document->Rutas()[0];
    EXPECT_TRUE(set.Modificado() && !document->Rutas().Numero());
    TVolGPS& up = document->Tracks()[0];
    // Moving the track to the document's own collection makes it a new file of its own. This has
    // to precede the unloading, which takes the remaining members out of the collections,
    // waypoints included.
    ASSERT_TRUE(up.ChangeParent(document->Tracks()));
    EXPECT_TRUE(up.IsFile() && up.bits.nuevo);
    EXPECT_TRUE(set.UnLoad());
    EXPECT_EQ(Children(document->Tracks()), std::vector<TElementoGPS*>{&up});
    EXPECT_EQ(document->Balizas().Numero(), 0);
}

TEST_F(Sets, AFileWithOneElementIsThatElement) {
    Save(NewTrack("x"), file);
    TElementoGPS* opened = document->Abrir_Perfil_xml(file.c_str(), error, nullptr);
    ASSERT_TRUE(document->Busca_Vuelo(opened));
    EXPECT_TRUE(opened->nombre == file.c_str() && !opened->Modificado());
    EXPECT_FALSE(document->Abrir_Perfil_xml((raiz / "none.gpx").c_str(), error, nullptr));
}

TEST_F(Sets, ARenamedTrackIsGivenAwayUnderItsNewName) {
    TConjuntoElemsGPS& set = OpenTrip();
    TVolGPS& track = document->Tracks()[0];
    TValCampo hut(0, "Hut", nullptr), name(0, "To St.Anna", nullptr);
    // The point gets a text other than the title, so a mix-up of the two would show in the names
    // checked below.
    ASSERT_TRUE(track.puntos[1].Modifica_Campo_Global2(CAMPO_Description, hut, error));
    ASSERT_TRUE(track.Modifica_Campo_Global2(CAMPO_TrackTitle, name, error));
    // The dot in "St.Anna" must not be taken for the start of an extension, which would cut the
    // name short.
    EXPECT_EQ(track.Get_Nom_Guardar_Como(), "To St.Anna.GPX");
    for (const TEnumCampo field : {CAMPO_TrackFile, CAMPO_TrackName}) {  // in lists, and in the properties
        EXPECT_TRUE(track.Retorna_Val_Campo_Global1(field, name, false, false));
        EXPECT_STREQ(name.texto, "To St.Anna");
    }
    ASSERT_TRUE(ElemsIO.Guarda_Elemento_Directo((raiz / "trip.kml").c_str(), set));
    EXPECT_EQ(Lee(raiz / "trip.kml").find("<name>Up</name>"), std::string::npos);
}

TEST_F(Sets, AMapOfAKmlFileIsOpenWhileInItsSet) {
    // The overlay refers to its image by a relative name, so the picture has to lie next to the
    // KML file.
    std::filesystem::copy(BUILD_DATA "/symbols/internal/error.png", raiz / "sheet.png");
    PutFile(
        raiz / "both.kml",
        R"(<kml><Document><Placemark><name>Hut</name><Point><coordinates>2,41</coordinates></Point></Placemark>
<GroundOverlay><Icon><href>sheet.png</href></Icon>
<LatLonBox><north>42</north><south>41</south><east>3</east><west>2</west></LatLonBox></GroundOverlay></Document></kml>)");
    // Runs both orders of closing: the set with its map still inside, then the map first, which
    // must leave the set with one element instead of two. Each round has to end with an empty
    // document, as the next opens the same file again.
    for (const bool mapFirst : {false, true}) {
        TElementoGPS* set = document->Abrir_Perfil_xml((raiz / "both.kml").c_str(), error, nullptr);
        ASSERT_TRUE(set && set->Numero() == 2) << error.c_str();
        EXPECT_TRUE(set->bits.nuevo);  // saving would leave the map out
        EXPECT_EQ(Names(document->Loaded()), "both.kml");
        ASSERT_FALSE(document->Mapas().EsVacio());
        if (mapFirst) document->Mapas().Cierra__Chart(document->Mapas().ElemN(0), false);
        EXPECT_EQ(set->Numero(), mapFirst ? 1 : 2);
        set->UnLoad();
        EXPECT_TRUE(document->DatosVacio());
    }
}
