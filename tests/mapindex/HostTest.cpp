/*
 * Checks the host of the plug-ins and the formats that it reads and writes. Files are made with
 * GDAL's tools or as plain text, go through the program's own classes and are then looked at with
 * GDAL again, so that an error made alike in reading and writing still shows. Edits of an opened
 * shapefile are expected on the disk at once, before any saving. Web maps talk to a small server
 * within the test. The calls put their messages into the fixture's error, which the assertions
 * print.
 */
#include <thread>

#include "WithPlugIns.h"
#include "drawing/imagefiles/TDibIGformat.h"
#include "elements/fields/TValCampo.h"
#include "elements/filetypes/FileTypes.h"
#include "files/io/FileStamps.h"
#include "files/translations/TIdiomaDef.h"
#include "formats/dbf/TShapesDBFParser.h"
#include "mapindex/host/TFormatMapaPlugIn.h"
#include "mapindex/host/TVisorPlugInRasters.h"
#include "mapindex/import/MapImport.h"
#include "maps/element/TMapa.h"
#include "polylines/set/TUndoEditLineas.h"
#include "support/TestServer.h"
#include "tracks/TVolGPS.h"
#include "vectormaps/TMapaVectorial.h"
#include "waypoints/TBalizas.h"

using testing::HasSubstr;

// Adds a shapefile with known edges to the fixture, which several tests read, change or convert.
class Host : public WithPlugIns {
protected:
    // An empty shape, then a field with a pond.
    void MakeShapefile(const std::string& name, int west = 2) const {
        // West must be a whole number, as decimals are appended to its text. With 2 the field
        // reaches from 2 to 2.9 and from 41 to 42, and the pond is the triangle 2.2 41.2, 2.4
        // 41.2, 2.4 41.4. The row without a shape makes the numbers of rows and features differ.
        const std::string x = std::to_string(west);
        Write("fields.csv", "name,WKT\nnothing,\nfield,\"POLYGON((" + x + " 41," + x + " 42," + x + ".9 42," +
                                x + ".9 41," + x + " 41),(" + x + ".2 41.2," + x + ".4 41.2," + x +
                                ".4 41.4," + x + ".2 41.2))\"\n");
        Run("ogr2ogr -a_srs EPSG:4326 -nlt POLYGON -select name " + name + " fields.csv");
    }
};

TEST_F(Host, LoadsAllTwelveAndOffersTheirFormats) {
    // The description has one comma for each plug-in.
    EXPECT_EQ(ListaMapasPlugIn->Descripcion().Cuenta_Caracter(','), 12);
    EXPECT_EQ(TipoExtension("a.TIF"), OBJ_Map);
    EXPECT_EQ(TipoExtension("a.tiff"), OBJ_Map);
    EXPECT_EQ(TipoExtension("a.fit"), OBJ_Track);
    DialogFormats dialog;
    ASSERT_TRUE(Obten_Strings_Tipo(TA_Vuelos, true, "", dialog));
    EXPECT_THAT(dialog.filtro.c_str(), HasSubstr("FIT Tracks (*.fit)|*.fit"));
    ASSERT_TRUE(Obten_Strings_Tipo(TA_ImagenesImportar, false, "", dialog));
    EXPECT_THAT(dialog.filtro.c_str(), testing::Not(HasSubstr("VWDEM")));  // heights are no picture
}

TEST_F(Host, BadPlugInsGiveALineEach) {
    Write("VarnoPlugIn_a.so", "no library");
    std::filesystem::copy(SAMPLE_PLUGIN, In("VarnoPlugIn_b.so").c_str());
    TListaMapasPlugIn list;
    // Both files count, but only b is loaded. It is found at 0, whatever the case of its name, so
    // the broken file before it took no place in the list.
    EXPECT_EQ(list.Lee_PlugIns_Dir(In("*.so"), error, nullptr), 2);
    EXPECT_THAT(error.c_str(), testing::StartsWith("Error reading plugin: VarnoPlugIn_a.so Error in dlopen"));
    EXPECT_EQ(list.BuscaPlugInNombre("varnoplugin_B.so"), 0);

    list.Init1("me", "wrong", error);
    EXPECT_EQ(list.Registra_DLL(SAMPLE_PLUGIN, error), -1);
    EXPECT_STREQ(error, "Wrong password");
    // The sample plug-in takes its version from the environment. The wrong password still stands,
    // yet the message is about the version, so that is judged first. The variable is removed at
    // once, as it would last for later tests in the same process.
    setenv("SAMPLE_VERSION", "6", 1);
    EXPECT_EQ(list.Registra_DLL(SAMPLE_PLUGIN, error), -1);
    unsetenv("SAMPLE_VERSION");
    EXPECT_THAT(error.c_str(), HasSubstr("older version"));
}

TEST_F(Host, WaypointsDevicesJoystickAndCells) {
    ASSERT_GE(ListaMapasPlugIn->Registra_DLL(SAMPLE_PLUGIN, error), 0) << error.c_str();
    TBalizas huts(nullptr);
    ASSERT_TRUE(huts.Lee(In("a.hut"), error, nullptr)) << error.c_str();
    EXPECT_STREQ(huts[0].nombre, "Hut");
    EXPECT_NEAR(huts[0].Coord.Lat(), 46.25, 1e-6);

    const TFormatMapaPlugIn* device = ListaMapasPlugIn->GetPlugInComm("Sample GPS");
    ASSERT_TRUE(device);
    TGPSPlugIn gps;
    TDataLoaderPlugIn loader;
    DString nmea;
    // The call fails here with its own first argument as the message, which shows that text gets
    // into the plug-in and back out.
    EXPECT_FALSE(device->VarnoPlugIn_GPS_Open("sample", gps, error));
    EXPECT_STREQ(error, "sample");
    EXPECT_EQ(device->VarnoPlugIn_GPS_GetRealTimeData(gps, nmea, loader, error), 2);
    EXPECT_STREQ(nmea, "$GPGGA");

    TJoystickPlugIn stick;
    // The state is given only once maySearch is set.
    EXPECT_FALSE(ListaMapasPlugIn->GetJoystickState(stick, error));
    stick.maySearch = 1;
    EXPECT_TRUE(ListaMapasPlugIn->GetJoystickState(stick, error) && stick.buttons == 5);

    TVectorMapFastPlugIn cells;
    TReadVectorMapPlugIn nobody;
    ASSERT_TRUE(ListaMapasPlugIn->Open_F_Vector_Map("a.cells", cells, error));
    // The reader is passed as it was constructed, and the plug-in's complaint about that must come
    // through as the error.
    EXPECT_FALSE(ListaMapasPlugIn->ReadCell_F_Vector_Map(cells, nobody, error));
    EXPECT_STREQ(error, "Nobody listens");
}

TEST_F(Host, GeoTiffOpensInItsPlaceAndIsWrittenInItsColours) {
    // MakeGeoTiff takes west, north, east, south, whereas ExpectExtent takes west, south, east,
    // north.
    MakeGeoTiff("a.tif", "2 42 3 41");
    TMapa map;
    ASSERT_TRUE(map.Lee(In("a.tif"), error, nullptr) && map.LeeImagen(true, error, nullptr, nullptr))
        << error.c_str();
    ExpectExtent(map, {2, 41, 3, 42}, 0.01);
    ASSERT_TRUE(map.GravateComo(In("b.tif"), error, nullptr, nullptr)) << error.c_str();
    // Each band has a value of its own, so channels in the wrong order would show.
    EXPECT_EQ(Run("gdallocationinfo -valonly b.tif 5 5"), "200\n100\n20\n");

    // The same colours must also come out when the picture was read from another format.
    for (const char* source : {"c.png", "c.bmp"}) {
        Run(std::string("gdal_translate a.tif ") + source);
        TDibIGformat picture;
        ASSERT_TRUE(picture.Lee(In(source), error) && picture.Guarda(In("d.tif"), error)) << error.c_str();
        EXPECT_EQ(Run("gdallocationinfo -valonly d.tif 5 5"), "200\n100\n20\n") << source;
    }
}

// Its own file stays as it is, or gets its place with its new pixels.
TEST_F(Host, AChangedGeoTiffKeepsItsPlace) {
    for (const bool resized : {false, true}) {
        MakeGeoTiff("a.tif", "2 42 3 41");
        // This file has the name that the settings of a.tif might take, but it belongs to another
        // image. The colour must be kept without touching it.
        Write("a.imp", "of another image");
        const std::string before = Run("md5sum a.tif");
        TMapa map;
        ASSERT_TRUE(map.Lee(In("a.tif"), error, nullptr) && map.LeeImagen(true, error, nullptr, nullptr));
        map.transparentColour = 0x0101;
        if (resized) {
            // An image that is EsDinamico passes without being resized. The check of the file
            // below therefore goes by the width and not by the flag: at 64 the file must be the
            // same byte for byte, at 32 it must differ.
            ASSERT_TRUE(map.image->EsDinamico() || map.ResizeImage(32, 32, true, error)) << error.c_str();
        }
        ASSERT_TRUE(map.GravateComo(map.nombre, error, nullptr, nullptr)) << error.c_str();
        EXPECT_EQ(Run("md5sum a.tif") == before, map.imageWidth == 64);
        EXPECT_FALSE(map.Modificado());
        TMapa again;
        ASSERT_TRUE(again.Lee(In("a.tif"), error, nullptr)) << error.c_str();
        // Read by a second object, so the colour must come from the disk and not from memory.
        EXPECT_EQ(again.transparentColour, 0x0101);
        EXPECT_EQ(again.nombre, In("a.tif"));
        ExpectExtent(again, {2, 41, 3, 42}, 0.01);
        EXPECT_EQ(Run("cat a.imp"), "of another image");
    }
}

TEST_F(Host, AWebMapFollowsItsDefinitionAndKeepsItsColour) {
    const auto define = [&](const char* east) {
        Write("a.vwms", std::string("WEB=http://a/?\nPARAMS=&\nLAT1=41\nLON1=2\nLAT2=42\nLON2=") + east);
    };
    define("3");
    TMapa map;
    ASSERT_TRUE(map.Lee(In("a.vwms"), error, nullptr) && map.LeeImagen(true, error, nullptr, nullptr));
    map.transparentColour = 0x0101;
    ASSERT_TRUE(map.GravateComo(map.nombre, error, nullptr, nullptr)) << error.c_str();
    // The definition changes after the map was saved. Whether the map is opened by it or by a.imp,
    // the edge must be the new one, 4, while the colour set before stays.
    define("4");
    for (const char* file : {"a.vwms", "a.imp"}) {
        TMapa again;
        ASSERT_TRUE(again.Lee(In(file), error, nullptr)) << error.c_str();
        EXPECT_EQ(again.transparentColour, 0x0101);
        EXPECT_EQ(again.nombre, In(file));
        ExpectExtent(again, {2, 41, 4, 42}, 0.01);
    }
}

TEST_F(Host, AnImageWritesNoVectorMap) {
    MakeGeoTiff("a.tif", "2 42 3 41");
    Run("gdal_translate -of PNG -co WORLDFILE=YES a.tif scan.png");
    TProyeccion degrees;
    degrees.Set_Proyeccion(PROY_LatLon);
    ASSERT_TRUE(Importa_Mapa_Raster(In("scan.png"), degrees, 0, error)) << error.c_str();
    // Puts a line ScaleMpix=5 before the width of the bitmap; the & stands for the text that was
    // found.
    Run("sed -i 's/^BitmapWidth/ScaleMpix=5\\r\\n&/' scan.IMP");
    // A vector map with the same base name as the image. Saving the image's map must leave it
    // alone.
    Write("scan.mpv", "a map");
    TMapa map;
    ASSERT_TRUE(map.Lee(In("scan.IMP"), error, nullptr) &&
                map.GravateComo(map.nombre, error, nullptr, nullptr))
        << error.c_str();
    EXPECT_EQ(Run("cat scan.mpv"), "a map");
    ExpectExtent(map, {2, 41, 3, 42}, 0.01);
}

TEST_F(Host, AMapInDegreesMayGoOnBeyond180) {
    // Longitudes aren't wrapped: 190 to 210 must stay so and not turn into -170 to -150.
    for (const auto& [edges, extent] :
         {std::pair<const char*, std::array<double, 4>>("0 90 360 -90", {0, -90, 360, 90}),
          {"190 20 210 0", {190, 0, 210, 20}}}) {
        MakeGeoTiff("a.tif", edges);
        TMapa map;
        ASSERT_TRUE(map.Lee(In("a.tif"), error, nullptr));
        ExpectExtent(map, extent);
    }
}

TEST_F(Host, AnUnknownProjectionIsToldOnce) {
    // An equal-area cylinder, which isn't among the projections that the program knows.
    Run("gdal_create -outsize 8 8 -burn 1 -a_srs '+proj=cea +datum=WGS84' -a_ullr 0 80 80 0 a.tif");
    EXPECT_FALSE(TMapa().Lee(In("a.tif"), error, nullptr));
    // The whole message is compared, so a second copy of any part would fail.
    EXPECT_STREQ(error, DString(PtrIdiomaDef->Mapas[76])
                            << "\r\nmap=" << In("a.tif") << "\r\nProjection not found");
}

TEST_F(Host, ShapefileKeepsRingsAndRowsAndIsExported) {
    MakeShapefile("a.shp");
    TMapa map;
    ASSERT_TRUE(map.Lee(In("a.shp"), error, nullptr) && map.LeeImagen(true, error, nullptr, nullptr))
        << error.c_str();
    ExpectExtent(map, {2, 41, 2.9, 42});
    EXPECT_FALSE(map.Modificado());
    TMapaVectorial& vectors = *map.GetMapaVectorialEd();
    // Only the field becomes a feature, while the row without a shape stays in the table, as the
    // count of 2 below shows.
    ASSERT_EQ(vectors.Numero(), 1);
    EXPECT_STREQ(vectors.features[0].nombre, "field");
    EXPECT_TRUE(vectors.features[0].Punto_Interior(At(2.7, 41.7)));
    // The point lies within the outer ring but in the pond, so it is inside only if the inner ring
    // was lost.
    EXPECT_FALSE(vectors.features[0].Punto_Interior(At(2.35, 41.25)));

    // Writing to puntos alone tells nobody. TeModifique announces the change, and GDAL must then
    // see the corner at 3 without any saving.
    vectors.features[0].puntos[2] = At(3, 42);
    vectors.features[0].TeModifique();
    EXPECT_THAT(Run("ogrinfo -al a.shp"),
                testing::AllOf(HasSubstr("Feature Count: 2\n"), HasSubstr(" - (3.000000, 42.000000)")));

    TValCampo name;
    name.texto = "meadow";
    ASSERT_TRUE(
        vectors.features[0].Modifica_Campo_Global2(vectors.features.dbf->fields[0].campo, name, error));
    // Feature 0 belongs to the second row of the table. The order of the names shows that the text
    // went there and not to the row with the feature's index. The dot of this regex also matches
    // line ends.
    EXPECT_THAT(Run("ogrinfo -al a.shp"), testing::ContainsRegex("= nothing.*= meadow"));
    EXPECT_STREQ(vectors.features[0].nombre, "meadow");
    EXPECT_FALSE(map.bits.nuevo);

    TUndoEditLineas undo;
    // The feature is put on the undo stack before it is removed, as Undo takes it back from there.
    undo.Empila_Linea(vectors.features, vectors.features[0], true, false, false);
    vectors.features.Elimina(0);
    vectors.features.FeatureChanged();
    EXPECT_THAT(Run("ogrinfo -al a.shp"), testing::Not(HasSubstr("POLYGON (")));
    ASSERT_TRUE(undo.Undo(vectors.features));
    ASSERT_TRUE(map.GravateComo(map.nombre, error, nullptr, nullptr)) << error.c_str();
    EXPECT_FALSE(vectors.Modificado());
    EXPECT_THAT(Run("ogrinfo -al a.shp"), testing::ContainsRegex("= meadow.*POLYGON"));

    // Saving under another name goes by these two globals, so both are set before.
    ProyeccionExport.Set_Proyeccion(PROY_LatLon);
    DatumExport = 0;
    ASSERT_TRUE(vectors.GravateComo(In("b.shp"), error, nullptr, nullptr)) << error.c_str();
    // The second text is the start of an inner ring, so the pond has come through the export.
    EXPECT_THAT(Run("ogrinfo -al b.shp"), testing::AllOf(HasSubstr("= meadow"), HasSubstr("),(2.")));
    name.texto = "wood";  // the map is still a.shp
    ASSERT_TRUE(
        vectors.features[0].Modifica_Campo_Global2(vectors.features.dbf->fields[0].campo, name, error));
    EXPECT_THAT(Run("ogrinfo -al a.shp"), HasSubstr("= wood"));
}

TEST_F(Host, AShapefileHoldsTheFeaturesThatAreShown) {
    // Line a has a vertex in the middle where it can be split, and the row without a shape must
    // outlive all that follows.
    Write("lines.csv",
          "name,WKT\na,\"LINESTRING(2 41,2.1 41,2.2 41)\"\nnothing,\nb,\"LINESTRING(2.2 41,2.3 41)\"\nc,"
          "\"LINESTRING(3 41,3.1 41)\"\n");
    Run("ogr2ogr -a_srs EPSG:4326 -nlt LINESTRING -select name a.shp lines.csv");
    auto map = std::make_unique<TMapa>();
    ASSERT_TRUE(map->Lee(In("a.shp"), error, nullptr) && map->LeeImagen(true, error, nullptr, nullptr));
    TMapaVectorial& vectors = *map->GetMapaVectorialEd();
    TCjtoPolilineasCoords& set = vectors.features;
    // Compares the number of features in memory with that of the shapes on the disk, which must
    // agree after each step.
    const auto expectSame = [&](int count) {
        EXPECT_EQ(set.Numero(), count);
        EXPECT_EQ(Run("ogrinfo -al a.shp | grep -c 'LINESTRING ('"), std::to_string(count) + "\n");
    };
    TUndoEditLineas undo;
    set.Parte_Linea(0, 1);
    expectSame(4);
    // Puts the two halves of a together again, so that three lines remain.
    set.Une_Lineas(0, 1, false, false, -1);
    expectSame(3);

    TParamsInsertaHijo where;
    auto* track = new TVolGPS;
    for (const double lon : {4, 5}) track->puntos.Anyade().Coord = At(lon, 41);
    ASSERT_TRUE(vectors.Inserta_Hijo(*track, where, error)) << error.c_str();
    expectSame(4);
    TPolilineaCoords area;
    // A shapefile holds one kind of shape, so a polygon can't join the lines and must be refused
    // with a message.
    area.tipo = POLIL__POLIGONO;
    EXPECT_FALSE(vectors.Inserta_Hijo(area, where, error));
    EXPECT_TRUE(error.strlen());

    // The last argument is false for the first line and true for the others, which ties them into
    // one step: a single Undo brings back all four.
    for (TPolilineaCoords& feature : set.lineas)
        undo.Empila_Linea(set, feature, true, false, &feature != &set[0]);
    set.Elimina_Capa(&set.capas.lista[0], true);
    EXPECT_THAT(Run("ogrinfo -al a.shp"), testing::Not(HasSubstr("LINESTRING (")));
    undo.Undo(set);
    expectSame(4);
    EXPECT_FALSE(map->Modificado());  // all is on the disk
    map.reset();
    // Sorted by name. The track never had one and shows as (null), the three lines are back, and
    // the row without a shape is still there.
    EXPECT_EQ(Run("ogrinfo -al a.shp | sed -n 's/.*name (String) = //p' | sort | tr '\\n' ' '"),
              "(null) a b c nothing ");
}

TEST_F(Host, AShapefilesColumnsGrowWithWhatIsTyped) {
    Write(
        "lines.csv",
        "name,count,day,WKT\na,7,2024/02/29,\"LINESTRING(2 41,2.1 41)\"\nb,8,,\"LINESTRING(2 42,2.1 42)\"\n");
    // The first two columns are only one character wide, so the texts typed below can't fit
    // without widening them.
    Write("lines.csvt", "String(1),Integer(1),Date,String");
    Run("ogr2ogr -a_srs EPSG:4326 -nlt LINESTRING -select name,count,day a.shp lines.csv");
    TMapa map;
    ASSERT_TRUE(map.Lee(In("a.shp"), error, nullptr) && map.LeeImagen(true, error, nullptr, nullptr));
    TCjtoPolilineasCoords& set = map.GetMapaVectorialEd()->features;
    const auto type = [&](int column, const std::string& text) {
        TValCampo value(0, text.c_str(), nullptr);
        return set[0].Modifica_Campo_Global2(set.dbf->fields[column].campo, value, error);
    };
    const auto rows = [&] { return Run("ogrinfo -al -q a.shp | sed -n 's/^  .* = //p' | tr '\\n' ' '"); };
    TUndoEditLineas undo;
    // Kept before anything is typed, so that one Undo returns both cells.
    undo.Empila_Linea(set, set[0], false, false, false);
    ASSERT_TRUE(type(0, "Cami vell") && type(1, "1250.5")) << error.c_str();
    // For 1250.5 the column gets a decimal place, which it then has in each row: the 8 of the
    // other line reads 8.0.
    EXPECT_EQ(rows(), "Cami vell 1250.5 2024/02/29 b 8.0 (null) ");
    // A text column of a .dbf holds 254 characters at most, so 255 is one too many.
    EXPECT_FALSE(type(0, std::string(255, 'x')));
    EXPECT_THAT(error.c_str(), HasSubstr("too long"));
    // The letter ř doesn't exist in the single-byte encoding of this table.
    EXPECT_FALSE(type(0, "Dvořák"));
    EXPECT_THAT(error.c_str(), HasSubstr("old encoding"));
    ASSERT_TRUE(undo.Undo(set));
    // Undo returns the values but not the shape of the column, so the 7 now reads 7.0.
    EXPECT_EQ(rows(), "a 7.0 2024/02/29 b 8.0 (null) ");
}

// A new column has moved the cells of the table.
TEST_F(Host, AShapefileStaysAsOthersKnowIt) {
    Write("lines.csv", "name,WKT\na,\"LINESTRING(2683000 1205000,2683100 1205000)\"\n");
    Run("ogr2ogr -a_srs EPSG:2056 -nlt LINESTRING -select name a.shp lines.csv && cp a.prj theirs.prj");
    // Notes the state of the file as known, so that the exchange of its table below counts as a
    // change made elsewhere.
    FileStamps::Remember(In("a.shp"));
    TMapa map;
    ASSERT_TRUE(map.Lee(In("a.shp"), error, nullptr) && map.LeeImagen(true, error, nullptr, nullptr));
    // Another program puts the column owner before name. A cell written at its old place would now
    // land in owner.
    Run("ogr2ogr -sql \"SELECT 'Huber' AS owner, name FROM a\" b.shp a.shp && mv b.dbf a.dbf");
    const std::string theirs = Run("ogrinfo -ro -al a.shp");
    TCjtoPolilineasCoords& set = map.GetMapaVectorialEd()->features;
    TValCampo name(0, "b", nullptr);
    // The edit succeeds in memory only. The file must stay exactly as the other program left it
    // until the user saves.
    ASSERT_TRUE(set[0].Modifica_Campo_Global2(set.dbf->fields[0].campo, name, error));
    EXPECT_EQ(Run("ogrinfo -ro -al a.shp"), theirs);
    EXPECT_TRUE(map.Modificado() && FileStamps::ChangedElsewhere(In("a.shp")));  // so that saving asks

    for (const char* file : {"a.shp", "copy.shp"}) {
        ProyeccionExport = {};
        ASSERT_TRUE(map.GravateComo(In(file), error, nullptr, nullptr)) << error.c_str();
        // The first dot stands for the bracket. The second number allows for rounding, as 2683000
        // may come back as 2682999.9.
        EXPECT_THAT(
            Run(std::string("ogrinfo -ro -al ") + file),
            testing::AllOf(HasSubstr("= b\n"), testing::ContainsRegex("LINESTRING .26(83000.0|82999.9)")));
    }
    // Saving must keep the .prj byte for byte, both in place and in the copy, and not write the
    // same system in other words.
    EXPECT_EQ(Run("cmp a.prj theirs.prj; cmp copy.prj theirs.prj"), "");
}

// Through a map of our own and a piece of it, with each kind of column, and a text of 200 letters.
TEST_F(Host, AShapefilesTableGoesWhereItsShapesGo) {
    const std::string text(200, 'x');
    Write("fields.csv", "name,count,size,day,WKT\n" + text +
                            ",7,1.25,2024/02/29,\"POLYGON((2 41,2 42,2.9 42,2.9 41,2 41))\"\n"
                            "Nàquera,,,,\"POLYGON((4 41,4 42,4.9 42,4.9 41,4 41))\"\n");
    Write("fields.csvt", "String(200),Integer(5),Real(8.3),Date,String");
    // map.dbf gets the name that the table of map.mpv might take, but it belongs to something
    // else. The comparison with other.dbf below shows that it stays untouched.
    Run("ogr2ogr -a_srs EPSG:4326 -nlt POLYGON -select name,count,size,day a.shp fields.csv && "
        "ogr2ogr other.shp a.shp && cp other.dbf map.dbf");
    const auto rows = [&](const std::string& file) {
        // Keeps only the lines with the four columns, so that files with other shapes or headers
        // can be compared.
        return Run("ogrinfo -al " + file + " | grep -E '^ *(name|count|size|day)\\b'");
    };
    const std::string expected = rows("a.shp");
    ASSERT_THAT(expected, HasSubstr("size (Real) = 1.25"));
    // Loads the map completely before it is saved under the other name, as its shapes and its
    // table must both go along.
    const auto convert = [&](const std::string& from, const std::string& to, const char* options) {
        TMapa map;
        ASSERT_TRUE(map.LeeTot(In(from), nullptr));
        ASSERT_TRUE(map.GravateComo(In(to), error, nullptr, options)) << error.c_str();
    };
    ProyeccionExport.Set_Proyeccion(PROY_LatLon);
    convert("a.shp", "map.mpv", nullptr);
    convert("map.mpv", "b.shp", nullptr);
    EXPECT_EQ(rows("b.shp"), expected);
    EXPECT_EQ(Run("cmp other.dbf map.dbf"), "");

    // The second polygon, from 4 to 4.9, lies within these limits and the first, up to 2.9,
    // doesn't.
    convert("map.mpv", "piece.mpv", "/lat1=40 /lat2=43 /lon1=3.5 /lon2=6");
    convert("piece.mpv", "c.shp", nullptr);
    // The piece must have the second row. Had the table been copied from its start, the row of the
    // 200 letters would be there instead.
    EXPECT_THAT(rows("c.shp"), testing::EndsWith(expected.substr(expected.rfind("  name"))));

    // The same way once more through the import, where the date must still be a date and not a
    // mere text.
    VectorImport import;
    import.files = FilesToMake::Plan(FilesLike(In("a.shp")), In("imported.mpv"));
    ASSERT_TRUE(func_Guarda_MPV(&import, error, nullptr)) << error.c_str();
    convert("imported.mpv", "d.shp", nullptr);
    EXPECT_THAT(rows("d.shp"), HasSubstr("day (Date) = 2024/02/29"));
}

// What GDAL and the program itself read back lies where it was.
TEST_F(Host, AShapefileTellsItsProjection) {
    constexpr double kNear = 5e-5;  // France's datum has a grid that GDAL doesn't know
    MakeShapefile("a.shp");
    TBalizas huts;
    huts.Anyade(*new TBaliza);
    huts[0].Coord = At(2.5, 41.5);
    // Some projections come with two datums, as a file that tells the projection but loses the
    // datum would be right with one of them. The empty name leaves the export without a
    // projection.
    for (const auto& [projection, datum] : {std::pair{"", "WGS 84"},
                                            {"Lat/Long", "WGS 84"},
                                            {"UTM 31N", "European 1950 Spain Portugal"},
                                            {"Lambert 93", "WGS 84"},
                                            {"Lambert II etendu", "NTF France"},
                                            {"Mercator", "WGS 84"},
                                            {"Elliptical Mercator", "WGS 84"},
                                            {"Mercator", "European 1950 Spain Portugal"},
                                            {"Elliptical Mercator", "European 1950 Spain Portugal"},
                                            {"Europe Equal Area", "WGS 84"},
                                            {"Albers", "WGS 84"},
                                            {"Swiss Grid", "CH-1903"},
                                            {"Swiss Grid", "WGS 84"},
                                            {"Netherlands RD New", "Amersfoort"}}) {
        SCOPED_TRACE(projection);
        ProyeccionExport = {};
        if (*projection) {
            ASSERT_TRUE(ProyeccionExport.Set_Proyeccion(projection));
        }
        DatumExport = Datum(datum);
        for (const bool waypoints : {false, true}) {
            const std::string name = waypoints ? "huts.shp" : "b.shp";
            TMapa map, again;
            // The cast gives both branches the same base type, so that the reference binds to the
            // object itself.
            TElementoGPS& source = waypoints ? static_cast<TElementoGPS&>(huts) : map;
            ASSERT_TRUE(map.LeeTot(In("a.shp"), nullptr));
            ASSERT_TRUE(source.GravateComo(In(name), error, nullptr, nullptr)) << error.c_str();
            // Takes the last row, which skips the header and the row without a shape, and from it
            // the first pair of numbers. For the field that is the corner 2 41. The pattern knows
            // no sign, which is enough for these places.
            const std::string seen =
                Run("ogr2ogr -t_srs EPSG:4326 -f CSV /vsistdout/ " + name +
                    " -lco GEOMETRY=AS_WKT | tail -1 | grep -oE '[0-9.]+ [0-9.]+' | head -1");
            double x = 0, y = 0;
            std::istringstream(seen) >> x >> y;
            EXPECT_NEAR(x, waypoints ? 2.5 : 2, kNear) << seen;
            EXPECT_NEAR(y, waypoints ? 41.5 : 41, kNear) << seen;
            // Then the program reads its own file, so that the .prj must be understood here as
            // well as by GDAL.
            ASSERT_TRUE(again.LeeTot(In(name), nullptr));
            if (!waypoints) ExpectExtent(again, {2, 41, 2.9, 42}, 1e-4);
        }
    }
}

// Also in Mercator on an old datum, and whoever has written the ".prj".
TEST_F(Host, MapsOfOtherProgramsLieWhereGdalPutsThem) {
    // Five metres, in degrees of latitude.
    constexpr double kNear = 5 / 111000.0;
    // The pieces are put together in the cases below. degrees begins with the bracket that closes
    // the datum, so ofPlace must stand before it to lie within the datum. The system is thus tried
    // with and without its own shift to WGS 84.
    const std::string ed50 =
                          "GEOGCS[\"ED50\",DATUM[\"European_Datum_1950\","
                          "SPHEROID[\"International 1924\",6378388,297]",
                      ofPlace = ",TOWGS84[-131,-100.3,-163.4,-1.244,-0.02,-1.144,9.39]",
                      degrees = "],PRIMEM[\"Greenwich\",0],UNIT[\"degree\",0.0174532925199433]]",
                      mercator =
                          ",PROJECTION[\"Mercator_1SP\"],PARAMETER[\"central_meridian\",0],"
                          "PARAMETER[\"scale_factor\",1],PARAMETER[\"false_easting\",500000],"
                          "PARAMETER[\"false_northing\",9000],UNIT[\"metre\",1]]";
    // Each system is tried at a place within the area it is made for, given by its south-west
    // corner.
    const struct {
        std::string system;
        double west, south;
    } cases[] = {{"PROJCS[\"x\"," + ed50 + degrees + mercator, 2, 41},
                 {"PROJCS[\"x\"," + ed50 + ofPlace + degrees + mercator, 2, 41},
                 {"+proj=merc +datum=NAD27", -100, 40},
                 {"EPSG:3395", 2, 41},
                 {"EPSG:3857", 2, 41},
                 {"EPSG:23031", 2, 41},
                 {"EPSG:27572", 3, 46},  // grads from Paris
                 {"EPSG:31467", 9, 50},
                 {"EPSG:21781", 8, 47},
                 {"EPSG:27700", -2, 52}};
    for (const auto& [system, west, south] : cases) {
        SCOPED_TRACE(system);
        const double east = west + 0.02, north = south + 0.02;
        std::ostringstream line, edges;
        line << "name,WKT\nx,\"LINESTRING(" << west << " " << south << "," << east << " " << north << ")\"\n";
        edges << west << " " << north << " " << east << " " << south;
        Write("line.csv", line.str());
        Write("system.txt", system);
        // The system goes through a file because the quotes in its text would otherwise end the
        // argument in the shell. The files of the case before are removed first.
        Run("rm -f a.*; ogr2ogr -s_srs EPSG:4326 -t_srs \"$(cat system.txt)\" a.shp line.csv");
        // First with the .prj that ogr2ogr wrote, then with the same system in GDAL's own wording.
        for (const bool inGdalsForm : {false, true}) {
            if (inGdalsForm) Run("gdalsrsinfo -o wkt1 --single-line \"$(cat system.txt)\" > a.prj");
            TMapa map;
            ASSERT_TRUE(map.LeeTot(In("a.shp"), nullptr)) << inGdalsForm;
            ExpectExtent(map, {west, south, east, north}, kNear);
        }
        MakeGeoTiff("sheet.tif", edges.str());
        Run("gdalwarp -q -t_srs \"$(cat system.txt)\" sheet.tif a.tif");
        TMapa map;
        TPuntoCoord corner;
        // Pixel 0, 0 of the warped image is placed by the program here and by gdaltransform below.
        // The two must agree.
        ASSERT_TRUE(map.LeeTot(In("a.tif"), nullptr) && map.bitmap_a_Coord({0, 0}, corner));
        double x = 0, y = 0;
        std::istringstream(Run("echo 0 0 | gdaltransform -output_xy -t_srs EPSG:4326 a.tif")) >> x >> y;
        EXPECT_NEAR(corner.Lon(), x, kNear);
        EXPECT_NEAR(corner.Lat(), y, kNear);

        // Where the user tells the system.
        Run("gdal_translate -q -of PNG -co WORLDFILE=YES a.tif scan.png && rm -f scan.IMP");
        TProyeccion told;
        int datum = -1;
        TMapa scan;
        // The PNG has only a world file, which is bare numbers. The system comes from a.prj, which
        // the loop above left in GDAL's wording, and is handed over as if the user had chosen it.
        ASSERT_TRUE(told.Lee_PRJ(In("a.prj"), error, datum) &&
                    Importa_Mapa_Raster(In("scan.png"), told, datum, error) &&
                    scan.LeeTot(In("scan.IMP"), nullptr) && scan.bitmap_a_Coord({0, 0}, corner));
        EXPECT_NEAR(corner.Lon(), x, kNear);
        EXPECT_NEAR(corner.Lat(), y, kNear);
    }
}

// In GDAL, and here by the files alone that others read.
TEST_F(Host, APictureTellsItsPlaceToOthers) {
    constexpr double kNear = 5 / 111000.0;
    Run("gdal_create -of PNG -outsize 64 64 -bands 3 -burn 200 scan.png");
    // The third text goes on behind "P0=0,0,A,", so each case has two calibration points, for the
    // pixels 0, 0 and 64, 64.
    for (const auto& [projection, datum, corners] :
         {std::tuple{"2,Mercator,", "European 1950", "222639,5012341\nP1=64,64,A,225000,5010000"},
          {"30,Elliptical Mercator,", "European 1950", "222639,4984301\nP1=64,64,A,225000,4982000"},
          {"14,Swiss Grid,", "WGS 84", "780000,180000\nP1=64,64,A,782000,178000"}}) {
        SCOPED_TRACE(projection);
        Write("a.imp", std::string("VarnoGPS MAP File\n<Header>\nVersion=2\nCoordinates=-1\nProjection=") +
                           projection + "\nDatum=" + datum +
                           "\n</Header>\n<Map>\nBitmap=scan.png\nBitmapWidth=64\nBitmapHeight=64\n</Map>\n"
                           "<Calibration>\nP0=0,0,A," +
                           corners + "\n</Calibration>\n");
        TMapa map, again;
        ASSERT_TRUE(map.LeeTot(In("a.imp"), nullptr) &&
                    map.GravateComo(In("out.png"), error, nullptr, nullptr))
            << error.c_str();
        // GDAL must be asked before the next line removes files that it may read as well.
        std::istringstream seen(Run("echo 64 64 | gdaltransform -output_xy -t_srs EPSG:4326 out.png"));
        Run("rm out.imp out.png.aux.xml");
        ASSERT_TRUE(again.LeeTot(In("out.png"), nullptr));
        TPuntoCoord place, alone;
        ASSERT_TRUE(map.bitmap_a_Coord({64, 64}, place) && again.bitmap_a_Coord({64, 64}, alone));
        double x = 0, y = 0;
        seen >> x >> y;
        // Both the place told by GDAL and the one read back without the program's own file must
        // match the map that was saved.
        for (const auto& [longitude, latitude] : {std::pair{x, y}, {alone.Lon(), alone.Lat()}}) {
            EXPECT_NEAR(longitude, place.Lon(), kNear);
            EXPECT_NEAR(latitude, place.Lat(), kNear);
        }
    }
    // A drawing or another picture of the same name keeps its own.
    Write("plan.shp", ""), Write("scan.jpg", ""), Write("scan.jgw", "");
    // Beside plan.png lies a drawing and beside scan.png another picture with a world file. A .prj
    // of that name is theirs and must not be overwritten.
    for (const char* name : {"plan", "scan"}) {
        Write(std::string(name) + ".prj", "its own");
        TMapa map;
        ASSERT_TRUE(map.LeeTot(In("a.imp"), nullptr) &&
                    map.GravateComo(In((std::string(name) + ".png").c_str()), error, nullptr, nullptr));
        EXPECT_EQ(Run("cat " + std::string(name) + ".prj"), "its own");
    }
}

TEST_F(Host, FitTrackKeepsItsAltitudes) {
    Write("a.gpx",
          "<gpx><trk><trkseg><trkpt lat='41' lon='2'><ele>500</ele><time>2024-03-05T08:00:00Z</time></trkpt>"
          "<trkpt lat='41.01' "
          "lon='2'><ele>600</ele><time>2024-03-05T08:10:00Z</time></trkpt></trkseg></trk></gpx>");
    TVolGPS track(nullptr), back(nullptr);
    ASSERT_TRUE(track.Lee(In("a.gpx"), error, nullptr) &&
                track.GravateComo(In("a.fit"), error, nullptr, nullptr) &&
                back.Lee(In("a.fit"), error, nullptr))
        << error.c_str();
    ASSERT_EQ(back.NumeroPuntos(), 2);
    EXPECT_NEAR(back.puntos[1].Coord.Lat(), 41.01, 1e-6);
    // A FIT file stores altitudes in steps of 0.2 m, so they can't come back exactly.
    EXPECT_NEAR(back.puntos[1].Coord.alt, 600, 0.3);

    // The device ran out of power.
    std::filesystem::resize_file(In("a.fit").c_str(), std::filesystem::file_size(In("a.fit").c_str()) - 1);
    TVolGPS cut(nullptr);
    EXPECT_TRUE(cut.Lee(In("a.fit"), error, nullptr));
    EXPECT_EQ(cut.NumeroPuntos(), 2);
    EXPECT_THAT(error.c_str(), HasSubstr("a.fit is cut short"));
}

TEST_F(Host, AFitFileWithoutRecordsIsRefused) {
    TVolGPS track(nullptr), back(nullptr);
    // An empty track can be written, but what comes out holds no position and is refused on
    // reading.
    ASSERT_TRUE(track.GravateComo(In("a.fit"), error, nullptr, nullptr)) << error.c_str();
    EXPECT_FALSE(back.Lee(In("a.fit"), error, nullptr));
    EXPECT_STREQ(error, "a.fit holds no positions.");
}

TEST_F(Host, WebTilesComeSideBySideUnderTheProgramsName) {
    // As many requests as must be open at the same time, and the side of a tile in pixels.
    constexpr int kTiles = 4, kSide = 256;
    MakeGeoTiff("a.tif", "2 42 3 41");
    const std::string tile = Run("gdal_translate -q -of PNG -outsize 256 256 a.tif tile.png && cat tile.png");
    std::atomic<int> waiting = 0;
    // Each reply is held back until all four requests have come in. Were the tiles fetched one
    // after another, the first would wait 500 times 20 ms, and the check would then fail instead
    // of hanging. The counter is atomic, as the connections are served at the same time.
    TcpServer server([&](Connection& connection) {
        EXPECT_THAT(connection.ReadUntil("\r\n\r\n"), HasSubstr("User-Agent: VarnoGPS/"));
        waiting++;
        for (int tries = 0; waiting < kTiles && tries < 500; tries++)
            std::this_thread::sleep_for(std::chrono::milliseconds(20));
        EXPECT_GE(waiting, kTiles);
        connection.Write("HTTP/1.1 200 OK\r\nConnection: close\r\nContent-Length: " +
                         std::to_string(tile.size()) + "\r\n\r\n" + tile);
    });
    Run("sed 's|^WEB=.*|WEB=http://127.0.0.1:" + std::to_string(server.Port()) +
        "/|' " BUILD_DATA "/maps/OpenStreetMap.vosm > a.vosm");

    TVisorPlugInRasters map;
    ASSERT_TRUE(map.Abre(In("a.vosm"), error, true, nullptr, nullptr)) << error.c_str();
    // Declared after the map and the server, so the threads are joined before either of them goes.
    std::vector<std::jthread> readers;
    for (int i = 0; i < kTiles; i++)
        readers.emplace_back([&, i] {
            TDibIG zone;
            TParamsSubTDib params;
            params.dib = &zone;
            // Thread i takes the tile from i * 256 to (i + 1) * 256, so no two ask for the same
            // one. Each has its own picture and error text and shares only the map.
            EXPECT_TRUE(map.Lee_Zona_Ex({i * kSide, 0, (i + 1) * kSide, kSide}, {0, 0, kSide, kSide}, params))
                << params.texto_error.c_str();
            EXPECT_EQ(zone.Width(), kSide);
        });
}

TEST_F(Host, AReplyThatIsNoPictureIsToldWithoutItsTemporaryFile) {
    TcpServer server([](Connection& connection) {
        connection.ReadUntil("\r\n\r\n");
        // The reply is complete and says 200, so the fault can be noticed only in what it holds.
        connection.Write("HTTP/1.1 200 OK\r\nConnection: close\r\nContent-Length: 5\r\n\r\nhello");
    });
    Run("sed 's|^WEB=.*|WEB=http://127.0.0.1:" + std::to_string(server.Port()) +
        "/|' " BUILD_DATA "/maps/OpenStreetMap.vosm > a.vosm");
    TVisorPlugInRasters map;
    ASSERT_TRUE(map.Abre(In("a.vosm"), error, true, nullptr, nullptr)) << error.c_str();
    TDibIG zone;
    TParamsSubTDib params;
    params.dib = &zone;
    EXPECT_FALSE(map.Lee_Zona_Ex({0, 0, 256, 256}, {0, 0, 256, 256}, params));
    // The message is compared as a whole, so no file name can have slipped into it.
    EXPECT_STREQ(params.texto_error, "What the server sent isn't a picture.");
}

TEST_F(Host, ImportsImagesAndFoldersOfDrawings) {
    MakeGeoTiff("a.tif", "2 42 3 41");
    Run("gdal_translate -of PNG -co WORLDFILE=YES a.tif scan.png");
    TProyeccion degrees;
    degrees.Set_Proyeccion(PROY_LatLon);
    ASSERT_TRUE(Importa_Mapa_Raster(In("scan.png"), degrees, 0, error)) << error.c_str();
    TMapa scan;
    ASSERT_TRUE(scan.Lee(In("scan.IMP"), error, nullptr)) << error.c_str();
    ExpectExtent(scan, {2, 41, 3, 42}, 0.01);
    Run("mkdir metres; gdalwarp -q -t_srs EPSG:32631 a.tif b.tif; "
        "gdal_translate -of PNG -co WORLDFILE=YES b.tif metres/scan.png");
    // The world file is in metres. Taken for degrees, its numbers lie far outside the globe.
    EXPECT_FALSE(Importa_Mapa_Raster(In("metres/scan.png"), degrees, 0, error));
    EXPECT_STREQ(error, "Some points lie outside what this projection can show.");
    TProyeccion utm;
    ASSERT_TRUE(utm.Set_Proyeccion("UTM 31N"));
    EXPECT_FALSE(Importa_Mapa_Raster(In("scan.png"), utm, 0, error));  // whose world file is in degrees
    Run("gdal_translate -of JPEG -co WORLDFILE=YES a.tif scan.jpg");
    // scan.IMP already belongs to scan.png, so this one gets the longer name scan.jpg.imp, and the
    // first must still point to its own picture.
    ASSERT_TRUE(Importa_Mapa_Raster(In("scan.jpg"), degrees, 0, error)) << error.c_str();
    EXPECT_EQ(Run("grep -l Bitmap=scan scan.*"), "scan.IMP\nscan.jpg.imp\n");
    EXPECT_EQ(Run("grep -c Bitmap=scan.png scan.IMP"), "1\n");

    MakeShapefile("west.shp"), MakeShapefile("east.shp", 5);
    // Gives each table a column code, as a number in one and as text in the other. Only the new
    // table is taken over, and new.* is removed so that it doesn't count as another drawing in the
    // folder.
    for (const auto& [name, code] : {std::pair<std::string, std::string>("west", "7"), {"east", "'A8'"}})
        Run("ogr2ogr -sql \"SELECT name, " + code + " AS code FROM " + name + "\" new.shp " + name +
            ".shp && mv new.dbf " + name + ".dbf && rm new.*");
    VectorImport import;
    const auto plan = [&](const char* source, const char* target) {
        import.files = FilesToMake::Plan(FilesLike(In(source)), In(target));
    };
    plan("west.shp", "");
    import.join = import.layerPerFile = true;
    ASSERT_TRUE(func_Lee_Rect_Vectorial(&import, error, nullptr)) << error.c_str();
    // The extent is that of west.shp alone, although east.shp lies beside it.
    EXPECT_DOUBLE_EQ(import.extent.right, 2.9);
    // all.mpv joins both drawings and reaches to 5.9, while west.imp shows only the drawing of its
    // own name.
    for (const auto& [target, east] : {std::pair("all.mpv", 5.9), std::pair("west.imp", 2.9)}) {
        plan("west.shp", target);
        TMapa map;
        ASSERT_TRUE(func_Guarda_MPV(&import, error, nullptr) && map.LeeTot(In(target), nullptr))
            << target << error.c_str();
        ExpectExtent(map, {2, 41, east, 42});
    }
    // The joined column must be text to hold both values, so the number 7 becomes the text 7.
    EXPECT_THAT(Run("ogrinfo -al all.mpv.dbf"),
                testing::AllOf(HasSubstr("code (String) = 7\n"), HasSubstr("code (String) = A8\n")));

    // Each lies where its own projection file says.
    Run("mkdir mixed; ogr2ogr -t_srs EPSG:32631 mixed/a.shp west.shp; ogr2ogr mixed/b.shp east.shp; rm "
        "mixed/b.prj; head -c 60 west.shp > mixed/cut.shp");
    plan("mixed/a.shp", "mixed/all.mpv");
    TMapa mixed;
    ASSERT_TRUE(func_Lee_Rect_Vectorial(&import, error, nullptr) &&
                func_Guarda_MPV(&import, error, nullptr) && mixed.LeeTot(In("mixed/all.mpv"), nullptr));
    // a.shp is in metres and has its projection file, b.shp is in degrees and has none. Both must
    // lie in their places, from 2 to 5.9.
    ExpectExtent(mixed, {2, 41, 5.9, 42});
    // 60 bytes are less than the header of a shapefile. The file is named among the failures, and
    // the import of the others succeeds all the same.
    EXPECT_THAT(import.failures.c_str(), testing::StartsWith("\ncut.shp: "));

    // Metres without a projection file can't stand in the degrees of the first.
    Run("mkdir lost; ogr2ogr lost/a.shp west.shp; ogr2ogr -t_srs EPSG:32631 lost/b.shp east.shp; rm "
        "lost/b.prj");
    import.failures = "";
    plan("lost/a.shp", "lost/all.mpv");
    // Succeeds with a.shp alone; that b.shp was left out is told in failures and not by the
    // result.
    ASSERT_TRUE(func_Lee_Rect_Vectorial(&import, error, nullptr) && func_Guarda_MPV(&import, error, nullptr));
    EXPECT_THAT(import.failures.c_str(), testing::StartsWith("\nb.shp: Its coordinate system isn't known."));
    plan("mixed/a.shp", "");
    ASSERT_TRUE(func_Lee_Rect_Vectorial(&import, error, nullptr));

    // Each for itself, the first under the name of another one.
    import.join = import.layerPerFile = false, import.failures = "", import.made.clear();
    // The first drawing takes the name b.mpv, which the second would get from its own file, so
    // that one becomes b-2.mpv.
    plan("mixed/a.shp", "mixed/b.mpv");
    ASSERT_TRUE(func_Guarda_MPV(&import, error, nullptr));
    EXPECT_EQ(import.made.size(), 2u);
    EXPECT_THAT(import.failures.c_str(), testing::StartsWith("\ncut.shp: "));
    for (const auto& [name, west] : {std::pair("mixed/b.mpv", 2.0), {"mixed/b-2.mpv", 5.0}}) {
        TMapa map;
        ASSERT_TRUE(map.LeeTot(In(name), nullptr)) << name;
        ExpectExtent(map, {west, 41, west + 0.9, 42});
    }

    // Altitudes in feet over a level of 100 ft, also when the map file is opened again.
    std::ofstream(In("high.csv").c_str())
        << "WKT,a\n\"LINESTRING Z (400000 4600000 900,401000 4601000 -9999)\",1\n";
    Run("ogr2ogr -nlt LINESTRINGZ -oo GEOM_POSSIBLE_NAMES=WKT high.shp high.csv");
    import.projection = utm, import.datum = 0, import.told = {};
    import.projection.Set_unidad_z(UNI_Foot), import.projection.Set_offsets({0, 0, 100});
    for (const char* target : {"high.mpv", "high.imp"}) {
        import.files = FilesToMake::Plan({In("high.shp")}, In(target));
        TMapa map;
        ASSERT_TRUE(func_Guarda_MPV(&import, error, nullptr) && map.LeeTot(In(target), nullptr));
        const auto vertices = map.vectorMap->GetPolilineas()->lineas[0].Vertices();
        // The altitude counts from the level of 100 ft: (900 + 100) * 0.3048 = 304.8 m.
        EXPECT_NEAR(vertices[0].alt, 304.8, 0.01) << target;
        // -9999 stands for no altitude, so neither the unit nor the level may change it.
        EXPECT_EQ(vertices[1].alt, -9999) << target;
    }

    import.files = FilesToMake::Plan({In("plan.dwg")}, "");
    EXPECT_FALSE(func_Lee_Rect_Vectorial(&import, error, nullptr));
    // The error must name the format that can't be read.
    EXPECT_THAT(error.c_str(), HasSubstr("DWG"));
}
