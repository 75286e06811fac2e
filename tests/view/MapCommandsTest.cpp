// The rarer commands on maps, layers and attachments, and signposts.
#include <gmock/gmock.h>

#include <set>
#include <sstream>
#include <thread>

#include "WithSheet.h"
#include "drawing/symbols/TCacheBMP.h"
#include "elements/attachments/TContenedor.h"
#include "elements/fields/TValCampo.h"
#include "elements/filetypes/FileNameDialog.h"
#include "files/translations/TIdiomaDef.h"
#include "formats/dbf/TShapesDBFParser.h"
#include "mapindex/index/TIndiceMapas.h"
#include "polylines/set/TCjtoPolilineasCoords.h"
#include "routing/guidance/TSignPostPaint.h"
#include "support/Output.h"
#include "support/TestServer.h"
#include "vectormaps/TMapaVectorial.h"
#include "view/MapScales.h"
#include "view/NorthUp.h"
#include "view/attachments/Attachments.h"
#include "view/commands/Edits.h"
#include "view/files/AutomaticWorkspace.h"
#include "view/files/UnsavedChanges.h"
#include "view/tools/FieldEdits.h"
#include "view/tools/LineEditor.h"
#include "view/tools/Removals.h"
#include "waypoints/routes/TRuta.h"

namespace {

// Adds to WithSheet what several tests here share: a vector map open for drawing, the order of the
// open maps as text, and the text that the desktop's opener leaves behind. A test makes its files
// in docs, runs commands on the view, and then looks at the document, the picture or the files.
// Maps are mostly looked up again by file name, since closing, undo and a restart can put another
// object in place of the old one.
class MapCommands : public WithSheet {
protected:
    // The sheet is shown first, so that the view has a place and a scale before the empty map is
    // made. The result is the line editor's own set and not a copy: what is drawn by later clicks
    // appears in it, and tests that copy features into the map count them there.
    TCjtoPolilineasCoords& EditNewMap() {
        Show<TMapa>(SavedSheet());
        Run(CMD_NewVectorMap, File("plots.mpv"));
        Run(CMD_EditVectorMap);
        // Tests click at fixed pixels one after the other. If the view moved with an added point,
        // the next pixel would mean another place on the ground.
        Config->Tracks.Recenter_Screen_Adding_WPT = false;
        return *view->Tool<LineEditor>().lines;
    }
    // The main map's name comes twice, first alone and then in its place in the order, so the text
    // changes both when another map becomes the main one and when two maps swap places.
    std::string Names() {  // the primary map, then all from the front
        std::string all = document->Mapas().Primario()->nombre.nom_fitx_ext().c_str();
        for (const TMapa* map : document->Mapas().DisplayOrder())
            all += std::string(" ") + map->nombre.nom_fitx_ext().c_str();
        return all;
    }
    // The desktop's opener is another process, so its file may be absent or half written at first.
    // The loop tries 200 times at 20 ms, about 4 seconds, until the text ends in a newline. After
    // that it returns what it has, perhaps nothing, and the caller's comparison fails instead of
    // the test hanging.
    std::string Opened() {
        std::string line;
        for (int i = 0; i < 200 && !line.ends_with('\n'); i++) {
            std::this_thread::sleep_for(std::chrono::milliseconds(20));
            // With the null character as delimiter the whole file is read, newlines included. The
            // usual delimiter would strip the newline that the loop waits for. A file that can't
            // be opened leaves the string as it was.
            std::getline(std::ifstream(raiz / "opened"), line, '\0');
        }
        return line;
    }
};

TEST_F(MapCommands, TheViewTakesAnotherProjectionAndStaysWhereItIs) {
    Show<TMapa>(SavedSheet());
    // Taken before the first change and used after both, so a drift that adds up over the two
    // changes shows as well.
    const TPuntoCoord centre = view->idc.GetCoordCenter();
    for (const auto& [text, kind] : {std::pair("2,Mercator,", PROY_Mercator), {"0,UTM,31,", PROY_UTM}}) {
        Run(CMD_ChangeProjection, text);
        EXPECT_EQ(view->idc.Proyeccion()->Get_Proyeccion(), kind);
        EXPECT_NEAR(Pixel(centre).x, kWidth / 2, 3);
        // It is two after the second change as after the first: further changes of projection
        // don't pile up maps.
        EXPECT_EQ(document->Mapas().Numero(), 2);
    }
}

// The folder holds two tracks and a file of waypoints. The new map gets two lines, so the
// waypoints add none, and the track that was open already is neither closed nor opened twice.
TEST_F(MapCommands, AFolderOfTracksBecomesAVectorMapBesideWhatIsOpen) {
    SavedTrack("a.trk"), SavedTrack("b.gpx"), SavedWaypoints("c.gpx");
    Show<TMapa>(SavedSheet());
    Show<TVolGPS>(File("a.trk"));
    document->Balizas().Abre_Baliza_Active();
    // The command takes the folder and the new file's name in one text, parted by a bar. Its
    // result is a number that can be a pointer, so it is checked to be more than 1 before it is
    // used as one.
    auto* map = reinterpret_cast<TElementoGPS*>(
        Run(CMD_NewVectorMapFromTracks, DString(docs.c_str()) << "|" << File("ways.mpv")));
    ASSERT_GT(reinterpret_cast<intptr_t>(map), 1) << testing::PrintToString(messages);
    EXPECT_EQ(dynamic_cast<TMapa&>(*map).vectorMap->GetPolilineas()->Numero(), 2);
    EXPECT_EQ(document->Mapas().Primario(), map);
    EXPECT_EQ(document->Mapas().Numero(), 2);
    // Both tracks of the folder were read, yet the document still has the one that the user had
    // opened.
    EXPECT_EQ(document->Tracks().Numero(), 1);
    EXPECT_TRUE(document->Balizas().Active()) << "a file for new waypoints, which isn't there yet";
}

TEST_F(MapCommands, MapsThatAJobOfTheMapFactoryClosesComeBack) {
    const TStringNomFitx sheet = SavedSheet();
    // The opacity is set on the open map and not saved, so finding 100 afterwards shows that the
    // reopened map took over the state of the old one, and not just its file.
    Show<TMapa>(sheet).opacity = 100;
    // Only the address is kept for the comparison below. As the old object stays alive, its
    // address can't have been given to the new one, and unequal pointers do mean that the map was
    // opened again.
    const TMapa* const before = document->Mapas().Busca_Mapa(sheet);
    std::ofstream(docs / "new.quality");
    view->Abre_Archivo(File("new.quality"), nullptr, "/mayrun");
    const TMapa* const map = document->Mapas().Busca_Mapa(sheet);
    ASSERT_TRUE(map) << testing::PrintToString(messages);
    EXPECT_NE(map, before);  // which undo keeps
    EXPECT_EQ(map->opacity, 100);
}

TEST_F(MapCommands, OpenMapsSpeakTheLanguageThatTheProgramChangesTo) {
    EditNewMap();
    TMapaVectorialBase& map = *document->Mapas().GetVectorialEditable()->vectorMap;
    // Added in the order 0, 1, so that a language has the same number in the map as in the
    // program. The check below compares the two directly.
    for (const int language : {0, 1}) map.languages.Anyade(DString(TIdiomaDef::Nombre_Idioma(language)));
    // Going to 1 and then back to 0 makes the last check depend on a real change: a map that keeps
    // its first language fails one of the two.
    for (const int language : {1, 0}) {
        view->Cambia_Idioma(language);
        EXPECT_EQ(map.language, language);
    }
}

TEST_F(MapCommands, FeaturesBecomeTracksAndWaypoints) {
    EditNewMap();
    Run(CMD_NewLine);
    // The clicks fall at (100, 200), (200, 100) and (300, 200): a zigzag, with no vertex on the
    // straight line between its neighbours.
    for (const int x : {100, 200, 300}) Click({x, 100 + x % 200});
    TPolilineaCoords& line = (*document->Mapas().GetVectorialEditable()->vectorMap->GetPolilineas())[0];
    // A height of 0 on all vertices must become "no altitude" in the track rather than sea level,
    // which would spoil its profile.
    for (TPuntoCoord& vertex : line.puntos) vertex.alt = 0;  // as in a shapefile without heights
    Run(CMD_ExportToTrack);
    ASSERT_EQ(document->Tracks().Numero(), 1);
    // The third vertex was clicked at x = 300. The way through coordinates and back may round by a
    // pixel.
    EXPECT_NEAR(Pixel(document->Tracks()[0].puntos[2].Coord).x, 300, 1);
    EXPECT_EQ(document->Tracks()[0].puntos[2].Altura(), TPuntVol::kNoAltitude);

    Run(CMD_NewPoint);
    Click({500, 400});
    (*document->Mapas().GetVectorialEditable()->vectorMap->GetPolilineas())[1].puntos[0].alt = 0;
    // The point is the feature that the drawing left current, so the command makes one waypoint of
    // it and the line drawn before isn't taken along. Its height was set to 0 too, and is treated
    // as in the track.
    auto& places = *reinterpret_cast<TBalizas*>(Run(CMD_ExportToWaypoints));
    ASSERT_EQ(places.Numero(), 1);
    EXPECT_FALSE(places[0].HasAltitude());
}

TEST_F(MapCommands, APolygonIsCopiedOutOfAnIndexedShapefile) {
    // A square from 2 to 2.02 degrees east and 41.01 to 41.03 north. GeoJSON wants the first
    // corner repeated at the end.
    std::ofstream(docs / "plot.json")
        << R"({"type":"FeatureCollection","features":[{"type":"Feature","properties":{"name":"A"},"geometry":)"
        << R"({"type":"Polygon","coordinates":[[[2,41.01],[2,41.03],[2.02,41.03],[2.02,41.01],[2,41.01]]]}}]})";
    // Needs ogr2ogr of GDAL on the path. Without it the test stops here, before a missing
    // shapefile could confuse the later checks.
    ASSERT_EQ(system(("cd " + docs.string() + " && ogr2ogr plot.shp plot.json").c_str()), 0);
    ASSERT_TRUE(Show<TMapa>(File("plot.shp")).GravateComo(File("plot.imp"), error, nullptr, nullptr));
    // With the map closed, the polygon can be found only by way of the index. Left open, the map
    // itself could answer and the index would go untested.
    Run(CMD_CloseAllMaps);
    document->Mapas().mapIndex->Anyade_Chart_Lista_Marcos(File("plot.imp"), false);
    TCjtoPolilineasCoords& lines = EditNewMap();
    // Longitude 1.99 lies west of the square and 2.01 inside it. The outside click comes first
    // because the features add up in the same set: 0 must still hold after it, and the second
    // click brings the one.
    for (const auto& [longitude, features] : {std::pair(1.99, 0), {2.01, 1}}) {
        // The command takes its place from the last click and has no argument for it, so the click
        // is set directly.
        Mouse().click = Pixel(TPuntoCoord(TPuntoGrados(longitude, 41.02)));
        Run(CMD_FindPolygonInMaps);
        EXPECT_EQ(lines.Numero(), features);
    }
}

TEST_F(MapCommands, AnOpenShapefileHoldsWhatTheWindowShows) {
    constexpr int kRiver = 271;
    // River A ends where B begins, at (2.03, 41.01). That shared vertex is what lets the two be
    // joined.
    std::ofstream(docs / "rivers.csv") << "WKT,NAME\n\"LINESTRING(2 41,2.01 41.01,2.02 41,2.03 41.01)\",A\n"
                                          "\"LINESTRING(2.03 41.01,2.04 41.02,2.05 41.01)\",B\n";
    std::ofstream(docs / "huts.csv") << "WKT,NAME\nPOINT(2 41),A\n";
    const std::string inFolder = "cd " + docs.string() + " && ogr2ogr ";
    // KEEP_GEOM_COLUMNS=NO keeps the WKT text from becoming a field of the table as well, so that
    // NAME is the first field.
    for (const std::string name : {"rivers", "huts"})
        Output(inFolder + name + ".shp " + name + ".csv -oo KEEP_GEOM_COLUMNS=NO -a_srs EPSG:4326 2>&1");
    // Reads the shapefile through another process, so it shows what has reached the disk and not
    // what the program has in memory. Geometries contain commas, hence the semicolon between the
    // fields: ";A" below means a name that begins with A.
    const auto stored = [&](const char* name) {
        return Output(inFolder + "-f CSV -lco GEOMETRY=AS_WKT -lco SEPARATOR=SEMICOLON /vsistdout/ " + name);
    };

    TCjtoPolilineasCoords& rivers = *Show<TMapa>(File("rivers.shp")).vectorMap->GetPolilineas();
    // Kept as text, so that the checks after undo compare geometry, names and the order of the
    // records at once.
    const std::string before = stored("rivers.shp");
    rivers.capas.AddLayer(kRiver);
    // The command gets the set of layers and not single lines, so both rivers are moved to the one
    // layer first.
    for (TPolilineaCoords& river : rivers.lineas) rivers.MoveToLayer(river, kRiver);
    Run(CMD_JoinRivers, nullptr, &rivers.capas);
    EXPECT_EQ(rivers.Numero(), 1);
    // Nothing was saved by hand, yet the file must have the joined river already: it reaches B's
    // last vertex at 2.05 and B's record is gone.
    EXPECT_THAT(stored("rivers.shp"),
                testing::AllOf(testing::HasSubstr(",2.05"), testing::Not(testing::HasSubstr("B"))));
    view->Tool<Removals>().Undo();
    EXPECT_EQ(stored("rivers.shp"), before);

    view->SetObjetoSeleccionado(&rivers[0], -1, true);
    EXPECT_TRUE(view->Obten_Estado_Boton_2(CMD_Delete).enabled);
    VectorP<TElementoGPS> all(2, 2, false);
    for (TPolilineaCoords& river : rivers.lineas) all.Anyade(&river);
    view->SetObjetosSeleccionados(all);
    // Deletes through the selection, as a user would with several features marked. Further down
    // the same command gets a single feature.
    Run(CMD_Delete, nullptr, &document->selection);
    EXPECT_EQ(rivers.Numero(), 0);
    EXPECT_THAT(stored("rivers.shp"), testing::Not(testing::HasSubstr("LINESTRING")));
    view->Tool<Removals>().Undo();
    EXPECT_EQ(stored("rivers.shp"), before);

    // Once a copy was saved, the file waits for the user to save.
    auto& map = static_cast<TMapa&>(*rivers.GetPadreTipo(OBJ_Map));
    // Saving under another name changes how the map treats its first file. From here on, changes
    // and their undo reach rivers.shp only through SaveFile, so a save comes before each look at
    // the disk.
    ASSERT_TRUE(map.GravateComo(File("copy.shp"), error, nullptr, nullptr));
    // The first feature is A, which the two checks look for: gone after the first save and back
    // after the undo and the second save.
    Run(CMD_Delete, nullptr, &rivers[0]);
    ASSERT_TRUE(view->SaveFile(map));
    EXPECT_THAT(stored("rivers.shp"), testing::Not(testing::HasSubstr(";A")));
    view->Tool<Removals>().Undo();
    ASSERT_TRUE(view->SaveFile(map));
    EXPECT_THAT(stored("rivers.shp"), testing::HasSubstr(";A"));

    TMapa& huts = Show<TMapa>(File("huts.shp"));
    TBalizas& waypoints = Show<TBalizas>(SavedWaypoints("more.wpt"));
    // Waypoints put into an open shapefile are written at once too. The semicolon stands before
    // the name field, so a name beginning with C has arrived in the file.
    EXPECT_TRUE(view->Convierte_Objeto(&waypoints, &huts, OBJ_None, nullptr));
    EXPECT_THAT(stored("huts.shp"), testing::HasSubstr(";C"));

    // Another program has written the table: what undo brings back waits for the user to save.
    TCjtoPolilineasCoords& shapes = *huts.vectorMap->GetPolilineas();
    TValCampo name(0, "Hut", nullptr);
    // The change of a field goes straight to the table, which is why the map doesn't count as
    // modified on the next line.
    ASSERT_TRUE(ChangeField(document.get(), shapes[0], shapes.dbf->fields[0].campo, name));
    EXPECT_FALSE(huts.Modificado());
    // Sets a time that differs from that of the program's own last write. The contents stay the
    // same, so the time alone must make the undo hold back.
    std::filesystem::last_write_time(docs / "huts.dbf", {});
    view->Tool<Removals>().Undo();
    EXPECT_TRUE(huts.Modificado());

    // As where it can't be written.
    (*huts.vectorMap->GetPolilineas())[0].nombre = "Upper hut";
    huts.vectorMap->TeModifique();
    // The order matters: the list of open files and the unsaved changes are written first, then
    // Start begins anew, and Carga_AutoOpen reads both back. References from before Start aren't
    // used after it, and the maps are looked up by name.
    SaveAutomaticWorkspace(*view);
    KeepUnsavedChanges(*view);
    Start();
    bool close = false;
    view->Carga_AutoOpen(close);
    // Two maps come back for one: the shapefile as it is on disk, and beside it a vector map of
    // the same name with what couldn't be written.
    EXPECT_TRUE(document->Mapas().Busca_Mapa(File("huts.shp")));
    const TMapa* const kept = document->Mapas().Busca_Mapa(File("huts.mpv"));
    ASSERT_TRUE(kept && kept->Modificado());
    EXPECT_EQ((*kept->vectorMap->GetPolilineas())[0].nombre, "Upper hut");
    // The table of fields must come along with the features, or saving the kept map would lose the
    // attributes.
    EXPECT_TRUE(kept->vectorMap->GetPolilineas()->dbf);
}

// Reads the sheet alone and then a hyper map of the sheet and a shapefile, both without the view,
// and compares the widths of their extents. The shapefile's layer must leave the width as it is
// with the sheet alone.
TEST_F(MapCommands, ALayerThatIsntReadDoesntStretchTheFrameOfItsHyperMap) {
    std::ofstream(docs / "huts.csv") << "WKT,NAME\nPOINT(2 41),A\n";
    Output("cd " + docs.string() + " && ogr2ogr huts.shp huts.csv -a_srs EPSG:4326 2>&1");
    std::ofstream(docs / "both.imp") << "VarnoGPS MAP File\n<HiperMapLayers>\n"
                                        "<HLayer><File>sheet.imp</File></HLayer>\n"
                                        "<HLayer><File>huts.shp</File></HLayer>\n</HiperMapLayers>\n";
    TRectCoord extents[2];
    for (int i = 0; const TStringNomFitx& file : {SavedSheet(), File("both.imp")}) {
        // A new map for each file, so that nothing of the first can count in the extent of the
        // second.
        TMapa map;
        ASSERT_TRUE(map.LeeEx(file, error, nullptr, true, nullptr)) << error.c_str();
        EXPECT_TRUE(map.Incre_Extremos(extents[i++]));
    }
    EXPECT_NEAR(extents[1].Ancho(), extents[0].Ancho(), 1);
}

TEST_F(MapCommands, AMapsFrameIsPickedWhileItIsSeen) {
    TMapa& map = Show<TMapa>(SavedSheet());
    TIndiceMapas& index = *document->Mapas().mapIndex;
    // The map is now known twice, as an open map and as an entry of the index. The checks below
    // tell which of the two answers a click on the frame.
    index.Anyade_Chart_Lista_Marcos(map.nombre, false);
    Config->Mapa.Pintar_RecuadrosMapas = true;
    const auto corners = map.zoneCoords->Vertices();
    // The middle of one side of the frame lies far from the corners and from the inside, so a hit
    // there is a hit on the line itself.
    const TPointIG a = Pixel(corners[0]), b = Pixel(corners[1]), edge((a.x + b.x) / 2, (a.y + b.y) / 2);
    const auto picked = [&] {
        return index.Localiza_Extremo_Chart_Proximo(edge, view->idc, document->Mapas()) != nullptr;
    };
    EXPECT_TRUE(picked());
    long long part = 0;
    EXPECT_EQ(view->Busca_Objeto_en(edge, part), &map) << "itself, not its entry in the index";
    map.bits.visible = false;
    EXPECT_FALSE(picked());
    // The map is hidden when it closes. The entry in the index must not make the frame pickable
    // again.
    document->Mapas().Cierra__Chart(&map, false);
    EXPECT_FALSE(picked());
}

TEST_F(MapCommands, AMapThatWasMadeAndClosedIsInTheIndex) {
    EditNewMap();
    view->Aborta2();
    TMapa* const map = document->Mapas().Busca_Mapa(File("plots.mpv"));
    // Saved before it is closed, so that closing has no changes to ask about. The operators &&
    // stop at the first step that fails, and a map that isn't found is never dereferenced.
    ASSERT_TRUE(map && view->SaveFile(*map) && view->CloseFile(*map));
    EXPECT_TRUE(document->Mapas().mapIndex->BuscaChartNom(File("plots.mpv")));
}

// Closes and brings back three maps in turn, which between them had different places in the order.
// The text from Names must be the same after each, so neither the order nor the main map may
// change.
TEST_F(MapCommands, AClosedMapComesBackToItsPlace) {
    const TStringNomFitx sheet = SavedSheet();
    for (const char* name : {"a.imp", "b.imp", "c.imp"}) {
        // The copies stay in the sheet's folder, where the picture that belongs to it is found.
        std::filesystem::copy(sheet.c_str(), docs / name);
        Show<TMapa>(File(name));
    }
    const std::string before = Names();
    for (const char* name : {"a.imp", "b.imp", "c.imp"}) {
        ASSERT_TRUE(view->CloseFile(*document->Mapas().Busca_Mapa(File(name))));
        Run(CMD_Undo);
        // Undo leaves part of its work to a posted message. The order is settled only after that
        // has run.
        RunPosted();
        EXPECT_EQ(Names(), before) << name;
    }
}

TEST_F(MapCommands, AMapThatWasClosedUnsavedComesBackWithItsChanges) {
    EditNewMap();
    Run(CMD_NewPoint);
    Click({500, 400});
    view->Aborta2();
    // The question whether to save is answered with No, so the new point exists only in what undo
    // keeps.
    answer = ANSWER_No;
    ASSERT_TRUE(view->CloseFile(*document->Mapas().Busca_Mapa(File("plots.mpv"))));
    std::vector<int> features;  // as the map came back, without the point's place, and without the point
    for (int i = 0; i < 3; i++) {
        Run(CMD_Undo);
        RunPosted();
        const TMapa* const map = document->Mapas().Busca_Mapa(File("plots.mpv"));
        // A missing map gives -1 and not a crash, and the comparison below then shows at which of
        // the three steps it was missing.
        features.push_back(map ? map->vectorMap->GetPolilineas()->Numero() : -1);
    }
    EXPECT_EQ(features, (std::vector{1, 1, 0}));
}

// Goes through three log outs with three kinds of unsaved change: a drawn line, a shifted
// calibration, and a hyper map with a layer on a disk that is away for one of the starts. At the
// end the changes must still be there and be savable.
TEST_F(MapCommands, WhatWasDrawnOnAMapComesBackAfterALogOut) {
    EditNewMap();
    Run(CMD_NewLine);
    for (const int x : {100, 200, 300}) Click({x, 100 + x % 200});
    view->Aborta2();
    TMapa& sheet = *document->Mapas().Busca_Mapa(File("sheet.imp"));
    sheet.offset = {300, 0};  // its calibration was shifted
    sheet.opacity = 100;
    sheet.TeModifique();
    // The folder "stick" plays the removable disk, and "unplugged" is where its contents wait
    // while it is away.
    const std::filesystem::path stick = docs / "stick", unplugged = docs / "unplugged";
    std::filesystem::create_directory(stick);
    std::filesystem::copy(docs / "sheet.imp", stick / "south.imp");
    std::filesystem::copy(docs / "sheet.png", stick / "sheet.png");
    // The layer is named by a path relative to the hyper map's own folder, so moving the stick's
    // folder away is enough to make it unreadable.
    std::ofstream(docs / "atlas.imp") << "VarnoGPS MAP File\n<Header>\nVersion=2\nProjection=2,Mercator,\n"
                                         "Coordinates=1\nDatum=WGS 84\n</Header>\n<HiperMapLayers>\n<HLayer>"
                                         "<File>stick/south.imp</File></HLayer>\n</HiperMapLayers>\n";
    Show<TMapa>(File("atlas.imp")).TeModifique();
    const std::string before = Names();
    // In the first turn everything is in place, in the second the stick is away, in the third it
    // is back. The middle turn saves a workspace whose layer is readable and starts without it,
    // and the third saves while the layer is missing, which must not cost the layer.
    for (int logOuts = 0; logOuts < 3; logOuts++) {
        SaveAutomaticWorkspace(*view);
        KeepUnsavedChanges(*view);
        // Done after the saving and before the start, as when the disk is pulled out while the
        // program is closed. The empty folder left in its place is like a mount point with nothing
        // mounted.
        if (logOuts == 1) std::filesystem::rename(stick, unplugged), std::filesystem::create_directory(stick);
        // Works because the folder in the stick's place is empty: POSIX lets a rename replace an
        // empty directory, but not one with files in it.
        if (logOuts == 2) std::filesystem::rename(unplugged, stick);
        Start();
        bool close = false;
        view->Carga_AutoOpen(close);
        // A message is expected in this turn. Those of the other turns are left standing, so that
        // the check for no messages below covers them.
        if (logOuts == 1) messages.clear();  // that the stick is gone
    }
    TMapa* const map = document->Mapas().Busca_Mapa(File("plots.mpv"));
    ASSERT_TRUE(map && map->Modificado());
    ASSERT_EQ(map->vectorMap->GetPolilineas()->Numero(), 1);
    EXPECT_EQ((*map->vectorMap->GetPolilineas())[0].puntos.Numero(), 3);
    const TMapa* const shifted = document->Mapas().Busca_Mapa(File("sheet.imp"));
    ASSERT_TRUE(shifted && shifted->Modificado());
    EXPECT_EQ(shifted->offset.x, 300);
    EXPECT_EQ(shifted->opacity, 100);
    EXPECT_EQ(Names(), before);
    EXPECT_THAT(messages, testing::IsEmpty());
    // Reopening what was kept isn't a step of the user's, so there must be nothing to undo.
    EXPECT_FALSE(document->undo.CanUndo());
    ASSERT_TRUE(view->SaveFile(*document->Mapas().Busca_Mapa(File("sheet.imp"))));
    TMapa* const atlas = document->Mapas().Busca_Mapa(File("atlas.imp"));
    // The hyper map must have its layer again before it is saved. Without it, saving would write a
    // file that has lost it.
    ASSERT_TRUE(atlas && atlas->Modificado() && atlas->HasSubMaps());
    ASSERT_TRUE(view->SaveFile(*atlas));
    ASSERT_TRUE(view->SaveFile(*map));
    // Comes after the three saves: the kept copies of these maps aren't needed any more, and the
    // folder must end up empty.
    DropSavedCopies(*view);
    EXPECT_TRUE(std::filesystem::is_empty(std::filesystem::path(TStringNomFitx::Ret_Path_AppData().c_str()) /
                                          "unsaved"));
    // Read into a new map, so that the line counted comes from the file and not from the open
    // document.
    TMapa saved;
    ASSERT_TRUE(saved.LeeTot(File("plots.mpv"), nullptr));
    EXPECT_EQ(saved.vectorMap->GetPolilineas()->Numero(), 1);
}

TEST_F(MapCommands, WhatWasDrawnOnALayerOfAHyperMapComesBackOnAMapOfItsOwn) {
    EditNewMap();
    Run(CMD_NewPoint);
    Click({500, 400});
    view->Aborta2();
    TMapa& plots = *document->Mapas().Busca_Mapa(File("plots.mpv"));
    TMapa& atlas = *document->Mapas().Crea_Hipermapa();
    TParamsInsertaHijo params;
    // The map leaves the document's list before it goes into the hyper map, and && keeps that
    // order. It would otherwise be held in two places.
    ASSERT_TRUE(document->Mapas().Saca_Hijo(plots) && atlas.Inserta_Hijo(plots, params, error));
    SaveAutomaticWorkspace(*view);
    KeepUnsavedChanges(*view);
    Start();
    bool close = false;
    view->Carga_AutoOpen(close);
    // The map is found by its own file name at the top level, although it was a layer when the
    // changes were kept.
    const TMapa* const back = document->Mapas().Busca_Mapa(File("plots.mpv"));
    ASSERT_TRUE(back && back->Modificado());
    EXPECT_EQ(back->vectorMap->GetPolilineas()->Numero(), 1);
}

// The workspace names two files that are then renamed. One differs afterwards by its year and
// counts as a new edition, the other by a sheet number and must not be taken for the missing one,
// as the next sheet shows other ground.
TEST_F(MapCommands, AWorkspaceOpensTheNewEditionOfAMap) {
    std::filesystem::rename(SavedSheet().c_str(), docs / "Andorra_2025.imp");
    std::filesystem::copy(docs / "Andorra_2025.imp", docs / "Sheet_0750.imp");
    for (const char* map : {"Andorra_2025.imp", "Sheet_0750.imp"}) Show<TMapa>(File(map));
    ASSERT_TRUE(view->Guarda_Perfil(File("trip.cjt"), error)) << error;
    // An older edition lies beside the newer one, so the test also shows that the newer is opened.
    std::filesystem::copy(docs / "Andorra_2025.imp", docs / "Andorra_2024.imp");
    std::filesystem::rename(docs / "Andorra_2025.imp", docs / "Andorra_2026.imp");
    std::filesystem::rename(docs / "Sheet_0750.imp", docs / "Sheet_0751.imp");
    ASSERT_TRUE(view->Abrir_Perfil(File("trip.cjt"), error, nullptr, true)) << error;
    EXPECT_TRUE(document->Mapas().Busca_Mapa(File("Andorra_2026.imp")));
    EXPECT_FALSE(document->Mapas().Busca_Mapa(File("Sheet_0751.imp")));  // of another place
}

TEST_F(MapCommands, AnRmapIsSavedAtHalfItsSize) {
    Show<TMapa>(SavedSheet());
    // Joining with just the sheet open writes an image of the sheet's own size. The halved width
    // can therefore be compared with kColumns.
    Run(CMD_JoinMaps, File("whole.rmap"));
    Run(CMD_SaveAtHalfSize, File("half.rmap"), &Show<TMapa>(File("whole.rmap")));
    TMapa half;
    ASSERT_TRUE(half.Lee(File("half.rmap"), error, nullptr));
    EXPECT_EQ(half.imageWidth, kColumns / 2);
}

TEST_F(MapCommands, NorthIsUpFarFromTheMainMapWhichAWorkspaceKeeps) {
    // Compares a place with one 0.01 degrees further north. Pixel rows count downwards, so the
    // northern one must have the smaller y, and it may stray sideways by a twentieth of the
    // height, about 3 degrees: 5 pixels in 100.
    const auto northIsUp = [&](double longitude, double latitude) {
        const TPointIG south = Pixel(Place(longitude, latitude)),
                       north = Pixel(Place(longitude, latitude + 0.01));
        return north.y < south.y && std::abs(north.x - south.x) <= (south.y - north.y) / 20;
    };
    const auto mainMap = [&] {
        return std::string(document->Mapas().Primario()->nombre.nom_fitx_ext().c_str());
    };
    // A track near 77 degrees west, while the sheet lies near 2 degrees east. In a projection made
    // for the sheet, north would be visibly turned there.
    std::ofstream(docs / "far.gpx") << "<gpx version='1.1'><trk><trkseg><trkpt lat='38.9' lon='-77'/>"
                                       "<trkpt lat='38.95' lon='-77.01'/></trkseg></trk></gpx>";
    TMapa& sheet = Show<TMapa>(SavedSheet());
    Show<TVolGPS>(File("far.gpx"));
    // The checks follow a painting, since it is then that the view settles on the projection for
    // the place it shows.
    Paint("far-without-a-map");
    EXPECT_TRUE(northIsUp(-77, 38.92));
    EXPECT_EQ(mainMap(), "sheet.imp");
    EXPECT_TRUE(view->Zoom_To_it(&sheet, -1, -1, false, true));
    Paint("back");
    // Back at the sheet the view must have the sheet's own projection again, and not the one it
    // used far away.
    EXPECT_EQ(view->idc.Proyeccion()->Get_Proyeccion(), PROY_UTM);

    Show<TMapa>(BUILD_DATA "/maps/World.mpvf");
    Run(CMD_MakeMainMap, nullptr, &sheet);
    Paint();
    EXPECT_TRUE(view->Zoom_To_it(document->Tracks().ElemN(0), -1, -1, false, true));
    Paint("far-on-the-world");
    EXPECT_TRUE(northIsUp(-77, 38.92));
    // The world map covers the track and the sheet doesn't, so this time the main map changes with
    // the view. Without a covering map, above, the sheet stayed the main one.
    EXPECT_EQ(mainMap(), "World.mpvf");
    ASSERT_TRUE(view->Guarda_Perfil(File("trip.cjt"), error)) << error;
    ASSERT_TRUE(view->Abrir_Perfil(File("trip.cjt"), error, nullptr, true)) << error;
    EXPECT_TRUE(northIsUp(-77, 38.92));
    // The map is looked up anew because the workspace has been opened again since the sheet was
    // first shown.
    EXPECT_TRUE(view->Zoom_To_it(document->Mapas().Busca_Mapa(File("sheet.imp")), -1, -1, false, true));
    Paint();
    EXPECT_EQ(mainMap(), "sheet.imp");

    // What a workspace's files show while they open doesn't count.
    const auto height = [&] { return Pixel(Place(2.1, 41.4)).y - Pixel(Place(2.1, 41.41)).y; };
    Run(CMD_MakeMainMap, nullptr, document->Mapas().Busca_Mapa(BUILD_DATA "/maps/World.mpvf"));
    const int before = height();
    ASSERT_TRUE(view->Guarda_Perfil(File("trip.cjt"), error)) << error;
    ASSERT_TRUE(view->Abrir_Perfil(File("trip.cjt"), error, nullptr, true)) << error;
    Paint();
    EXPECT_EQ(mainMap(), "World.mpvf");
    EXPECT_NEAR(height(), before, 2);

    // A backdrop stands in only until another map of one's own is looked at.
    document->Mapas().Busca_Mapa(BUILD_DATA "/maps/World.mpvf")->backdrop = true;
    // The second map of one's own covers 78 to 76 degrees west, far from the sheet, so that there
    // are two maps to choose between when the view returns from the backdrop.
    const TRectCoord extent(Place(-78, 38), Place(-76, 40));
    TProyeccion projection;
    ASSERT_TRUE(projection.Set_Proyeccion("UTM 18N"));
    TMapa drawn;
    ASSERT_TRUE(drawn.Crea_Mapa_Vectorial(File("other.mpv"), error, &extent, &projection)) << error;
    ASSERT_TRUE(drawn.GravateComo(File("other.mpv"), error, nullptr, nullptr)) << error;
    TMapa& other = Show<TMapa>(File("other.mpv"));
    Run(CMD_MakeMainMap, nullptr, document->Mapas().Busca_Mapa(File("sheet.imp")));
    // This area lies outside both of one's own maps, so the backdrop becomes the main map.
    view->ZoomRect(TRectCoord(Place(100, -20), Place(120, 0)), -1, false);
    Paint();
    EXPECT_EQ(mainMap(), "World.mpvf");
    // The view leaves the backdrop's area without zooming to a particular map. What counts is
    // which map was the main one before, and that was the sheet.
    view->ZoomRect(TRectCoord(Place(2.9, 42.9), Place(3, 43)), -1, false);
    Paint();
    EXPECT_EQ(mainMap(), "sheet.imp") << "as before the view left its surroundings";
    view->ZoomRect(TRectCoord(Place(100, -20), Place(120, 0)), -1, false);
    Paint();
    // Here the other map is looked at after the backdrop stood in, so it takes over and the sheet
    // isn't restored.
    EXPECT_TRUE(view->Zoom_To_it(&other, -1, -1, false, true));
    Paint();
    EXPECT_EQ(mainMap(), "other.mpv");

    // Nor does a closed map come back, though an undo could open it again.
    EXPECT_TRUE(view->CloseFile(*document->Mapas().Busca_Mapa(File("sheet.imp"))));
    // The view goes where the closed sheet was. The main map must remain the one that is still
    // open, and is compared by address.
    view->ZoomRect(TRectCoord(Place(2, 41), Place(2.2, 41.2)), -1, false);
    Paint();
    EXPECT_EQ(view->Tool<NorthUp>().MainMap(), &other);
}

TEST_F(MapCommands, TheViewKeepsItsCentreAndScaleWhenAnotherMapBecomesTheMainOne) {
    // At 60 degrees north a degree of longitude is half as long as one of latitude, as cos 60 =
    // 0.5. So 0.02 degrees east are as far as 0.01 degrees north, and both must give the same
    // number of pixels.
    const TPuntoCoord centre = Place(7.5, 60), north = Place(7.5, 60.01), east = Place(7.52, 60);
    const TRectCoord extent(Place(7, 59.8), Place(8, 60.2));
    std::vector<TMapa*> maps;
    // Two conformal cylinders, plain degrees, a cone and a national grid: their units, scales and
    // directions of north differ at the same place, so a switch between them has something to
    // correct.
    for (const char* name : {"UTM 32N", "Mercator", "Lat/Long", "Lambert 93", "British National Grid"}) {
        TProyeccion projection;
        ASSERT_TRUE(projection.Set_Proyeccion(name)) << name;
        const TStringNomFitx file = File(std::to_string(maps.size()) + ".mpv");
        TMapa map;
        ASSERT_TRUE(map.Crea_Mapa_Vectorial(file, error, &extent, &projection)) << error;
        ASSERT_TRUE(map.GravateComo(file, error, nullptr, nullptr)) << error;
        maps.push_back(&Show<TMapa>(file));
    }
    std::filesystem::copy(BUILD_DATA "/symbols/internal/error.png", docs / "sheet.png");
    // An image turned by 12 degrees, so that one of the maps has axes that aren't parallel to
    // those of its projection.
    PutFile(docs / "turned.kml",
            "<kml><GroundOverlay><Icon><href>sheet.png</href></Icon><LatLonBox>"
            "<north>60.2</north><south>59.8</south><east>8</east><west>7</west>"
            "<rotation>-12</rotation></LatLonBox></GroundOverlay></kml>");
    maps.push_back(&Show<TMapa>(File("turned.kml")));
    Run(CMD_MakeMainMap, nullptr, maps[0]);
    view->idc.Posiciona_Centro_y_Escala(centre, 0.05f);
    // The reference is measured once, in the first map's projection, and not again before each
    // switch. Small errors that add up over the many switches are thus found too.
    const int height = Pixel(centre).y - Pixel(north).y;
    const auto expectSameView = [&] {
        EXPECT_NEAR(Pixel(centre).x, kWidth / 2, 2);
        // The distance is used and not just the difference in y, because north may point a little
        // sideways in another map's projection.
        EXPECT_NEAR(distancia(Pixel(centre).vec2D(), Pixel(north).vec2D()), height, 2);
        EXPECT_NEAR(distancia(Pixel(centre).vec2D(), Pixel(east).vec2D()), height, 2);  // also in degrees
    };
    // Goes through the pairs in both directions, and also from a map to itself: 6 maps make 36
    // pairs.
    for (TMapa* from : maps)
        for (TMapa* to : maps) {
            SCOPED_TRACE(testing::Message() << from->nombre << " " << to->nombre);
            Run(CMD_MakeMainMap, nullptr, from);
            Run(CMD_MakeMainMap, nullptr, to);
            expectSameView();
        }
    // Closes the main map each time, so that another has to take its place without moving the
    // view. The last map stays, as an empty view would have nothing to compare.
    while (maps.size() > 1) {
        Run(CMD_MakeMainMap, nullptr, maps.back());
        EXPECT_TRUE(view->CloseFile(*maps.back()));
        maps.pop_back();
        expectSameView();
    }
}

TEST_F(MapCommands, APercentageIsTheSameWhateverTheUnitOfTheMainMap) {
    const TRectCoord extent(Place(-74.02, 40.7), Place(-73.94, 40.78));
    std::vector<double> shares;
    for (const TEnumUnidades unit : {UNI_Metre, UNI_Foot}) {
        TProyeccion projection;
        ASSERT_TRUE(projection.Set_Proyeccion("UTM 18N"));
        projection.Set_unidad_xy(unit);
        const TStringNomFitx file = File(std::to_string(shares.size()) + ".mpv");
        TMapa map;
        ASSERT_TRUE(map.Crea_Mapa_Vectorial(file, error, &extent, &projection)) << error;
        ASSERT_TRUE(map.GravateComo(file, error, nullptr, nullptr)) << error;
        Run(CMD_MakeMainMap, nullptr, &Show<TMapa>(file));
        view->idc.Posiciona_Centro_y_Escala(Place(-73.98, 40.74), 0.1f);
        // The displayed scale is divided by the map's own and then by the measured pixels per
        // metre. This takes out the zoom that 0.1 gives in either unit, so what remains would
        // differ by about three times if feet were taken for metres.
        shares.push_back(view->idc.Escala() / OwnScale(*view) / PixelsPerMetre(view->idc, kHeight / 2));
    }
    EXPECT_NEAR(shares[1], shares[0], shares[0] / 100);
}

// Shows a track, a route and an area that span 179.9 east to 179.8 west, which is 0.3 degrees the
// short way and 359.7 the long way. They must be fitted, drawn and picked the short way.
TEST_F(MapCommands, WhatLiesAcrossThe180thMeridianIsShownWhole) {
    constexpr std::string_view kPlaces[][2] = {{"-16.8", "179.9"}, {"-16.7", "-179.9"}, {"-16.9", "-179.8"}};
    // A track's points lie in a segment and a route's directly in the route, hence the extra tag
    // for "trk" alone.
    const auto gpx = [&](std::string_view list, std::string_view point) {
        std::stringstream text;
        text << "<gpx version='1.1'><" << list << ">" << (list == "trk" ? "<trkseg>" : "");
        for (const auto& [lat, lon] : kPlaces)
            text << "<" << point << " lat='" << lat << "' lon='" << lon << "'/>";
        text << (list == "trk" ? "</trkseg>" : "") << "</" << list << "></gpx>";
        return text.str();
    };
    std::stringstream area;
    area << "[IMG ID]\nID=1\nName=Reef\n[END-IMG ID]\n[POLYGON]\nType=0x28\nData0=";
    // std::exchange gives the empty text the first time and a comma from then on, so the list has
    // no comma in front.
    for (const char* comma = ""; const auto& [lat, lon] : kPlaces)
        area << std::exchange(comma, ",") << "(" << lat << "," << lon << ")";
    area << "\n[END]\n";

    Show<TMapa>(BUILD_DATA "/maps/World.mpvf");
    const EProyeccion ofWorld = view->idc.Proyeccion()->Get_Proyeccion();
    const TPuntoCoord west = Place(179.9, -16.8), east = Place(-179.8, -16.9);
    for (const auto& [name, text] : {std::pair("track.gpx", gpx("trk", "trkpt")),
                                     {"route.gpx", gpx("rte", "rtept")},
                                     {"area.mp", area.str()}}) {
        SCOPED_TRACE(name);
        std::ofstream(docs / name) << text;
        TElementoGPS& shown = Show<TElementoGPS>(File(name));
        Paint(name);
        // West must come out left of east although its longitude is the larger number. The width
        // of more than a third of the window shows that the view was fitted to the 0.3 degrees.
        EXPECT_GE(Pixel(west).x, 0);
        EXPECT_LT(Pixel(east).x, kWidth);
        EXPECT_GT(Pixel(east).x - Pixel(west).x, kWidth / 3);
        // Looks at a pixel on either side of the meridian. White would mean that the world map was
        // painted on one side and not carried on across.
        for (const double longitude : {179.92, -179.92}) {
            const TPointIG land = Pixel(Place(longitude, -16.88));
            EXPECT_NE(picture.GetPixel(land.x, land.y).color & 0xFFFFFF, 0xFFFFFFu)
                << "no map at " << longitude;
        }
        // Both places lie on the line from (179.9, -16.8) to (-179.9, -16.7): a quarter of the way
        // along it is at 179.95, -16.775, and three quarters at -179.95, -16.725.
        for (const auto& [longitude, latitude] : {std::pair(179.95, -16.775), {-179.95, -16.725}}) {
            long long part;
            if (shown.Tipo() == OBJ_Map) continue;
            const TPuntoCoord onLine = Place(longitude, latitude);
            EXPECT_EQ(view->Busca_Objeto_en(Pixel(onLine), part), &shown);
            view->idc.Posiciona_Centro_y_Escala(onLine, 0.1f);
            // The first painting may still change the projection for the new place. The second
            // gives the picture at rest, which is the one to be looked at.
            Paint(), Paint("near");
            const auto colourAt = [&](const TPointIG& p) { return picture.GetPixel(p.x, p.y).color; };
            // The pixel on the line is compared with one 50 rows below it, so no particular colour
            // of the line or the sea has to be known.
            EXPECT_NE(colourAt(Pixel(onLine)), colourAt(Pixel(onLine) + TPointIG(0, 50))) << longitude;
            EXPECT_EQ(view->Busca_Objeto_en(Pixel(onLine), part), &shown);
            // Names the same place from the other side: 180.05 is -179.95, and -180.05 is 179.95.
            // The place must therefore still lie in the middle.
            view->idc.Posiciona_Centro_y_Escala(Place(longitude < 0 ? 180.05 : -180.05, latitude), 0.1f);
            Paint(), Paint("beyond");
            EXPECT_LT(std::abs(Pixel(onLine).x - kWidth / 2), 3) << "the other edge of the world";
        }
        view->SetObjetoSeleccionado(nullptr, -1, true);
        view->ZoomFora(nullptr, true, 0.0005f, -1);
        Paint("world"), Paint("world-again");
        EXPECT_EQ(view->idc.Proyeccion()->Get_Proyeccion(), ofWorld);
        // A line drawn the long way would cross longitude 0 near latitude -16.8. The pixel there
        // must look like the open sea further south.
        const TPointIG line = Pixel(Place(0, -16.8)), sea = Pixel(Place(0, -25));
        EXPECT_EQ(picture.GetPixel(line.x, line.y).color, picture.GetPixel(sea.x, sea.y).color);
        view->VerTodo(false, false);
        Paint("all-data");
        EXPECT_GT(Pixel(east).x - Pixel(west).x, kWidth / 3);
        // Closed before the next turn, so that fitting all data and picking meet just one element
        // beside the world map.
        view->CloseFile(shown);
    }
}

TEST_F(MapCommands, NorthStaysUpAndTheViewAtRestWhereItReachesAcrossThe180thMeridian) {
    Show<TMapa>(BUILD_DATA "/maps/World.mpvf");
    constexpr double kMetresPerDegree = 111'320;
    // The widths are chosen so that the view just passes the meridian: 174 + 6.5 is 180.5, and 172
    // + 8.01 is 180.01, an overlap of a hundredth of a degree.
    for (const auto& [longitude, latitude, width] :
         {std::tuple(174.0, -41.0, 13.0), {-173.0, 52.0, 16.0}, {171.0, 65.0, 19.0}, {172.0, -45.0, 16.02}}) {
        SCOPED_TRACE(longitude);
        // Turns the width in degrees into metres on the ground. At latitude -41, 13 degrees make
        // about 1092 km, and the window's pixels divided by that give the scale.
        const double metres = width * kMetresPerDegree * std::cos(latitude * M_PI / 180);
        view->idc.Posiciona_Centro_y_Escala(Place(longitude, latitude), float(kWidth / metres));
        Paint(), Paint("across");
        // A copy, since the projection of the view may change in place. If one more painting
        // altered it, the view would flicker between two projections.
        const TProyeccion atRest = *view->idc.Proyeccion();
        const TPointIG south = Pixel(Place(longitude, latitude)),
                       north = Pixel(Place(longitude, latitude + 1));
        EXPECT_LE(std::abs(north.x - south.x), (south.y - north.y) / 20);
        Paint();
        EXPECT_TRUE(*view->idc.Proyeccion() == atRest);
    }
    // Answers for the window that would ask for the waypoint's properties, and accepts, so that
    // the command can finish unattended.
    view->Window().onMuestraProps = [](auto&&...) { return true; };
    view->idc.Posiciona_Centro_y_Escala(Place(-180, -45), 0.05f);
    Paint();
    // The view is moved on with no painting in between, so the command meets a centre beyond -180
    // just as it was set. The waypoint must get it as 179.95.
    view->idc.Posiciona_Centro_y_Escala(Place(-180.05, -45), 0.05f);
    const auto* made = reinterpret_cast<TBaliza*>(view->Ejecuta_Comanda(CMD_NewWaypoint));
    ASSERT_TRUE(made);  // in the middle of the view
    EXPECT_NEAR(made->Coord.Lon(), 179.95, 0.001);
}

TEST_F(MapCommands, AWebMapIsKeptAlongTheWholeTrack) {
    // One picture serves for all tiles: the test is about which tiles are asked for, not what they
    // show.
    TDibIGformat tile;
    ASSERT_TRUE(tile.Crea(256, -256, 24, 321) && tile.Guarda(File("tile.png"), error));
    std::stringstream bytes;
    bytes << std::ifstream(docs / "tile.png", std::ios::binary).rdbuf();
    const HttpServer server([&](const HttpRequest&) { return HttpReply{bytes.str()}; });
    std::stringstream definition;
    definition << std::ifstream(BUILD_DATA "/maps/OpenStreetMap.vosm").rdbuf();
    std::string text = definition.str();
    // Puts the local server in place of the map's address, from its beginning to the end of that
    // line, and leaves the rest of the definition as it is.
    text.replace(text.find("https://"), text.find('\n', text.find("https://")) - text.find("https://"),
                 server.Url("/"));
    std::ofstream(docs / "web.vosm") << text;

    TVolGPS& track = Show<TVolGPS>(SavedTrack("walk.trk"));
    Show<TMapa>(File("web.vosm"));
    Run(CMD_KeepWebMapAlong, nullptr, &track);
    ASSERT_EQ(messages.size(), 1u);
    EXPECT_THAT(messages[0], testing::HasSubstr("tiles along it are kept"));
    std::set<std::string> asked;
    for (const HttpRequest& request : server.Requests()) asked.insert(request.target);
    // The usual numbering of web map tiles: 2 to the power of the zoom in each direction, from 180
    // degrees west and from the north, with y in the Mercator projection. For longitude 2 and
    // latitude 41 at zoom 12, x = 182 / 360 * 4096 = 2070.8 and y = 1535.7, so the path is
    // /12/2070/1535.png.
    const auto tileOf = [](const TPuntoCoord& place, int zoom) {
        const double n = std::pow(2, zoom), latitude = place.Lat() * M_PI / 180;
        return "/" + std::to_string(zoom) + "/" + std::to_string(int((place.Lon() + 180) / 360 * n)) + "/" +
               std::to_string(int((1 - std::asinh(std::tan(latitude)) / M_PI) / 2 * n)) + ".png";
    };
    for (const TPuntVol& point : track.puntos)
        for (const int zoom : {12, 16, 19}) EXPECT_TRUE(asked.contains(tileOf(point.Coord, zoom)));

    // The server's list goes on growing, so the second track's share is a difference. Its two
    // points lie 0.0002 degrees apart across the meridian. The long way round would take over
    // 500,000 tiles at zoom 19 alone.
    const size_t before = server.Requests().size();
    std::ofstream(docs / "fiji.gpx") << "<gpx version='1.1'><trk><trkseg><trkpt lat='-16.8' lon='179.9999'/>"
                                        "<trkpt lat='-16.8' lon='-179.9999'/></trkseg></trk></gpx>";
    Run(CMD_KeepWebMapAlong, nullptr, &Show<TVolGPS>(File("fiji.gpx")));
    EXPECT_LT(server.Requests().size() - before, 200u) << "not around the world";
}

TEST_F(MapCommands, TilesThatCannotBeKeptAreReported) {
    TVolGPS& track = Show<TVolGPS>(SavedTrack("walk.trk", 2));
    // Run first with no web map open, which gives the message about exactly one, and then with a
    // map whose tiles can't be had. The order of the two messages below depends on this.
    Run(CMD_KeepWebMapAlong, nullptr, &track);
    Show<TMapa>(BUILD_DATA "/maps/OpenStreetMap.vosm");  // out of the tests' reach
    Run(CMD_KeepWebMapAlong, nullptr, &track);
    EXPECT_THAT(messages, testing::ElementsAre(testing::HasSubstr("Exactly one"),
                                               testing::HasSubstr("could not be fetched")));
}

TEST_F(MapCommands, ALayerFileStylesLayersAndAddsTheOthers) {
    TCjtoPolilineasCoords& lines = EditNewMap();
    // Three cases in one import: layer 7 is in the map and in the file and takes the file's style,
    // 8 is only in the file and is added, and 9 is only in the map and stays.
    lines.capas.AddLayer(7).nombre = "Old";
    lines.capas.AddLayer(9).nombre = "Kept";
    TCapasPolilineasMain file;
    TCapaPolilineas& roads = file.AddLayer(7);
    roads.nombre = "Roads";
    roads.Sublayers().AddLayer(8).nombre = "Paths";
    ASSERT_TRUE(file.GravateComo(File("styles.vlay"), error, nullptr, nullptr));

    Run(CMD_ImportLayers, File("styles.vlay"), &lines.capas);
    // Layer 8 is a sublayer of 7 in the file, and is found by its number from the top all the
    // same.
    for (const auto& [id, name] : {std::pair(7, "Roads"), {8, "Paths"}, {9, "Kept"}})
        EXPECT_STREQ(lines.capas.Busca(id)->nombre, name);
}

TEST_F(MapCommands, AFileIsSentToAFolderWithWhatBelongsToIt) {
    std::filesystem::create_directories(raiz / "card");
    TMapa& map = Show<TMapa>(SavedSheet());
    // A different picture of the same name is on the card already, so the command has to ask. With
    // No nothing may be written, not even the map that had no rival there.
    std::ofstream(raiz / "card/sheet.png") << "another";
    std::ofstream(docs / "sheet.wld") << "1\n0\n0\n-1\n0\n0\n";
    answer = ANSWER_No;
    Run(CMD_SendToFolder, (raiz / "card").c_str(), &map);
    EXPECT_FALSE(std::filesystem::exists(raiz / "card/sheet.imp"));
    answer = ANSWER_Yes;
    Run(CMD_SendToFolder, (raiz / "card").c_str(), &map);
    // Loading the map whole from the card shows that the picture there is now the map's own and no
    // longer the text written above.
    EXPECT_TRUE(TMapa().LeeTot((raiz / "card/sheet.imp").c_str(), nullptr));
    EXPECT_TRUE(std::filesystem::exists(raiz / "card/sheet.wld"));

    // The element is opened by its header, but the heights are in the .dem file beside it, which
    // must go along.
    std::ofstream(docs / "slope.hdr") << "NROWS 2\nNCOLS 2\nNBITS 16\nULXMAP 2\nULYMAP 42\nXDIM 1\nYDIM 1\n";
    std::ofstream(docs / "slope.dem") << "12345678";
    Run(CMD_SendToFolder, (raiz / "card").c_str(), &Show<TElementoGPS>(File("slope.hdr")));
    EXPECT_TRUE(std::filesystem::exists(raiz / "card/slope.dem"));

    std::ofstream walks(docs / "walks.gpx");  // names photos by their folders
    walks << "<gpx version='1.1'>";
    // An absolute path, so docs / photo gives this path itself. Outside the folder of walks.gpx
    // there is no relative path to keep: the first 5.jpg goes to the top of the card, and the
    // second keeps its folder b to stay apart.
    const std::string elsewhere = (raiz / "cameras").string();  // two of them count alike
    for (const std::string& photo : {std::string("monday/1.jpg"), std::string("tuesday/1.jpg"),
                                     elsewhere + "/a/5.jpg", elsewhere + "/b/5.jpg"}) {
        std::filesystem::create_directories((docs / photo).parent_path());
        std::ofstream(docs / photo) << photo;
        walks << "<wpt lat='41' lon='2'><extensions><varnogps xmlns='urn:varnogps:entered'>a " << photo
              << ",0</varnogps></extensions></wpt><trk><trkseg><trkpt lat='41' lon='2'/></trkseg></trk>";
    }
    // The stream stays open to the end of the test, so it is flushed here. Otherwise the file
    // could be read before its last part is on disk.
    walks << "</gpx>" << std::flush;
    TElementoGPS& set = Show<TElementoGPS>(File("walks.gpx"));
    Run(CMD_SendToFolder, (raiz / "card").c_str(), set.ElemN(0));  // which has no file of its own
    for (const char* photo : {"monday/1.jpg", "tuesday/1.jpg", "5.jpg", "b/5.jpg"})
        EXPECT_TRUE(std::filesystem::exists(raiz / "card" / photo)) << photo;

    std::filesystem::create_directories(docs / "other");
    TElementoGPS& other = Show<TElementoGPS>(SavedWaypoints("other/flight.wpt"));
    TElementoGPS& flight = Show<TElementoGPS>(SavedWaypoints("flight.wpt"));
    // Only the flag is set, which is enough to make the command ask about saving. Cancelling must
    // leave both the flag and the card as they were.
    flight.bits.modificado = true;
    answer = ANSWER_Cancel;  // what was changed would have to be saved first
    Run(CMD_SendToFolder, (raiz / "card").c_str(), &flight);
    EXPECT_TRUE(flight.Modificado() && !std::filesystem::exists(raiz / "card/flight.wpt"));
    answer = ANSWER_Yes;
    document->selection.elems.Vacia(false);
    for (TElementoGPS* e : {&other, &flight}) document->selection.elems.Anyade(e);
    // On the card both files are new, and the second gets "(2)". In docs one of the two is at home
    // already and isn't copied onto itself, so again there is one "(2)" and no "(3)".
    for (const auto& folder : {raiz / "card", docs}) {  // one of them lies in the second already
        Run(CMD_SendToFolder, folder.c_str(), &document->selection);
        for (const char* name : {"flight.wpt", "flight (2).wpt"})
            EXPECT_TRUE(std::filesystem::exists(folder / name)) << folder;
        EXPECT_FALSE(std::filesystem::exists(folder / "flight (3).wpt"));
    }

    auto drawn = std::make_unique<TRuta>();
    AddWaypoint(*drawn, "Hut", 2, 41);
    drawn->nombre = "drawn.rte";
    TElementoGPS* const route = AddNewFile(*view, std::move(drawn));
    std::string proposed;
    // Takes the place of the file dialog: notes the proposed extension and gives a fixed file,
    // accepted or not by the current answer.
    NomArchivos_SetCallbackFileOpen([&](TOpenFileNameVarno& dialog) {
        proposed = dialog.extension.c_str();
        dialog.chosen = File("drawn.gpx"), dialog.accepted = answer == ANSWER_Yes;
    });
    // No comes first. The check at the start of the second turn then shows that a dialog left
    // without a choice hasn't renamed the route.
    for (const int given : {ANSWER_No, ANSWER_Yes}) {
        answer = given;
        EXPECT_TRUE(route->nombre.es_extension("rte"));
        Run(CMD_SendToFolder, (raiz / "card").c_str(), route);
        EXPECT_EQ(proposed, "gpx");
    }
    // The callback refers to local variables of this test, so it must be gone before they are.
    NomArchivos_SetCallbackFileOpen({});
    EXPECT_TRUE(std::filesystem::exists(raiz / "card/drawn.gpx"));
}

TEST_F(MapCommands, TheDesktopOpensAttachmentsOnRequestAndNeverPrograms) {
    TBaliza& waypoint = Show<TBalizas>(SavedWaypoints("a.wpt"))[0];
    // Names that look like documents hide a script, a starter behind a comment line, and a link to
    // a starter. So the contents and the link's target have to decide, not just the extension.
    std::ofstream(docs / "a.desktop") << "x";
    std::ofstream(docs / "list.cjt") << "x";
    std::ofstream(docs / "script.pdf") << "#!/bin/sh\n";
    std::ofstream(docs / "starter.doc") << "# a comment\n[Desktop Entry]\nExec=x\n";
    std::filesystem::create_symlink(docs / "a.desktop", docs / "link.pdf");
    std::ofstream(docs / "guide.pdf") << "%PDF";
    for (const char* name : {"a.desktop", "list.cjt", "script.pdf", "starter.doc", "link.pdf", "gone.pdf"}) {
        messages.clear();
        Run(CMD_AttachFile, File(name), &waypoint);
        Run(CMD_OpenElement, File(name), &waypoint);
        // Attaching and opening together give one message, for the file that isn't there as well.
        EXPECT_EQ(messages.size(), 1u) << name;
    }
    Run(CMD_AttachFile, File("guide.pdf"), &waypoint);
    // Coming near a waypoint must not start another program. The same file opens on the next line,
    // when it is asked for.
    EXPECT_FALSE(Ejecuta_Contenedor(*view, *waypoint.GetContenedor(), RUN_Proximity, error));
    Run(CMD_OpenAttachment, nullptr, waypoint.GetContenedor()->F_Busca_Fichero(File("guide.pdf")));
    EXPECT_EQ(Opened(), std::filesystem::canonical(docs / "guide.pdf").string() + "\n");
    Run(CMD_Undo);
    // The loop attached six names and guide.pdf was the seventh, so undo takes away just the last
    // one.
    EXPECT_EQ(waypoint.GetContenedor()->fitxers.Numero(), 6);

    std::ofstream(docs / "run.vgs") << "VarnoGPS.Exit();";
    messages.clear();
    waypoint.SetURL(DString("file://") << File("run.vgs"));
    Run(CMD_OpenWebAddress, nullptr, &waypoint);
    Run(CMD_OpenWebPageInBrowser, DString("file://") << File("a.desktop"));
    EXPECT_EQ(messages.size(), 2u);  // both are refused
}

TEST_F(MapCommands, AttachmentsOnTheWebWaitForARequestAndAreTheDesktops) {
    TBaliza& waypoint = Show<TBalizas>(SavedWaypoints("a.wpt"))[0];
    // The second address has its scheme in capitals, so the test for a web address must not depend
    // on case.
    for (const char* address : {"http://127.0.0.1:9/hut.jpg", "HTTP://127.0.0.1:9/bell.wav"}) {
        TContenedor& attached = *waypoint.CreateContenedor();
        attached.fitxers.Vacia();
        attached.Anyade_Archivo(address, nullptr, TipoCont_Default);
        // Removed in each turn, or Opened could return the line of the turn before without waiting
        // for the new one.
        std::filesystem::remove(raiz / "opened");
        for (const RunMode passing : {RUN_Proximity, RUN_Animation})
            EXPECT_FALSE(Ejecuta_Contenedor(*view, attached, passing, error)) << address;
        Run(CMD_OpenAttachment, nullptr, &attached.fitxers[0]);
        EXPECT_EQ(Opened(), std::string(address) + "\n");
    }
}

TEST_F(MapCommands, LinksOfElementsNeverLeadToTheProgramsOwnPages) {
    TBaliza& waypoint = Show<TBalizas>(SavedWaypoints("a.wpt"))[0];
    bool own = false;
    view->Window().onStartWebNav = [&](const char*) { own = true; };
    // The first link must stay literal: the variable isn't replaced by the program's folder, and
    // the link goes to the desktop as a web address. In the mail link the subject is kept and the
    // parameter that would attach a file is dropped.
    for (const auto& [link, opened] :
         {std::pair("$(VarnoGPSData)/web/friends.hvgs?a()", "http://$(VarnoGPSData)/web/friends.hvgs?a()\n"),
          {"https://example.org/hut", "https://example.org/hut\n"},
          {"mailto:hut@example.org?subject=Beds&attach=/etc/passwd",
           "mailto:hut@example.org?subject=Beds\n"}}) {
        std::filesystem::remove(raiz / "opened");
        waypoint.SetSubString(TBaliza::Url, link);
        Run(CMD_OpenWebAddress, nullptr, &waypoint);
        EXPECT_EQ(Opened(), opened);
    }
    EXPECT_FALSE(own);
}

TEST_F(MapCommands, PhotosShowOnceByThemselvesAndAlwaysOnRequest) {
    SavedSheet();
    TBaliza& waypoint = Show<TBalizas>(SavedWaypoints("a.wpt"))[0];
    Run(CMD_AttachFile, File("sheet.png"), &waypoint);
    int shown = 0;
    view->Window().onVisualizaMedia = [&](TElementoGPS*, const TStringNomFitx&) { shown++; };
    // The counts add up from row to row. Not wanted, the photo waits until asked for (0, then 1).
    // Wanted, it shows when the waypoint comes near (2), but not again the second time (still 2),
    // and an animation shows it once more (3).
    const struct {
        bool wanted;
        RunMode mode;
        int shownAfter;
    } cases[] = {{false, RUN_Proximity, 0},
                 {false, RUN_Asked, 1},
                 {true, RUN_Proximity, 2},
                 {true, RUN_Proximity, 2},
                 {true, RUN_Animation, 3}};
    for (const auto& c : cases) {
        Config->TiempoReal.PlayImagesAttached = c.wanted;
        Ejecuta_Contenedor(*view, *waypoint.GetContenedor(), c.mode, error);
        // The display may be posted and not done at once, so the count is read after the messages
        // have run.
        RunPosted();
        EXPECT_EQ(shown, c.shownAfter);
    }

    // Its disk is away: the panel says so. Then it is plugged in.
    waypoint.GetContenedor()->fitxers[0].tipo_fitx = TipoCont_Default;
    std::filesystem::rename(docs / "sheet.png", docs / "away.png");
    Ejecuta_Contenedor(*view, *waypoint.GetContenedor(), RUN_Asked, error);
    EXPECT_EQ(shown, 4);
    std::filesystem::rename(docs / "away.png", docs / "sheet.png");
    // The failed attempt must not count as shown: the photo appears now that the file is there
    // again.
    Ejecuta_Contenedor(*view, *waypoint.GetContenedor(), RUN_Animation, error);
    RunPosted();
    EXPECT_EQ(shown, 5);
}

TEST_F(MapCommands, ASignpostIsAsLargeAsItsLines) {
    IDC& dc = view->idc;
    ASSERT_TRUE(picture.Crea(300, 120) && dc.BeginPaint(picture));
    dc.Clear(TColorIG(200, 220, 200));
    // Measures a sign 16 pixels high per line with 2 pixels between lines. A limit of 0 lines
    // means no limit.
    const auto size = [&](const char* text, int mostLines = 0) {
        TSignPostPaint sign;
        sign.NewSignPost(dc, text, nullptr, 16, true, mostLines, 2);
        return std::pair(sign.Size().cx, sign.Size().cy);
    };
    const int word = size("1Vaduz").first;
    EXPECT_EQ(word, dc.GetTextExtent("Vaduz").cx + 11);
    // Two fields side by side double the width and keep the height, while a second line gives 16 +
    // 2 + 16 = 34. With at most one line, the part after @ is left out and the height is 16 again.
    EXPECT_EQ(size("~1Vaduz~~1Vaduz"), std::pair(2 * word, 16));
    EXPECT_EQ(size("1Vaduz#Vaduz"), std::pair(word, 34));
    EXPECT_EQ(size("1Vaduz@1Vaduz", 1), std::pair(word, 16));
    // A sign of fixed width, whatever the text's size. A sign without content, below, has no width
    // but keeps the height of a line, so that what is laid out around it doesn't jump.
    EXPECT_EQ(size("611"), std::pair(24, 16));
    EXPECT_EQ(size("6Vaduz"), std::pair(word, 16));
    EXPECT_EQ(size("~@"), std::pair(0, 16));

    // From here on the signs and lane arrows are drawn to be looked at. Beyond the arrows being
    // there, nothing is checked.
    Pinta_Signpost(dc, {10, 10}, "412~CA13~FB1@1Zürich~61~611@BE60", nullptr, false, 16, true,
                   TColoresIG::Black);
    // The six arrows start at x = 36 and follow 36 pixels apart, so the last ends at 216 + 32 =
    // 248, within the picture's 300.
    for (int x = 0; const char lane : std::string("uLhSkr")) {
        const TDibIGyMask* arrow = TSignPostPaint::GetDibLaneInfoChar(lane);
        ASSERT_TRUE(arrow) << lane;
        dc.StretchDIBits_Mask({TPointIG(x += 36, 80), TSizeIG{32, 32}}, {0, 0, 32, 32}, *arrow);
    }
    dc.EndPaint();
    // The picture is saved only where the environment names a folder for it. It is done after
    // EndPaint, when the drawing is finished.
    if (const char* folder = getenv("PICTURES"))
        picture.SaveFile_BMP((Path(folder) / "signpost.bmp").c_str());
}

}  // namespace
