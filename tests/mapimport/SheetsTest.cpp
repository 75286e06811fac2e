// Topographic sheets, which GDAL writes.
#include "WithFactory.h"
#include "mapimport/sheets/DgnReader.h"
#include "mapimport/sheets/SheetRepair.h"

namespace {

// Makes DGN drawings from rows of text, for the reader alone and for a whole job.
class Sheets : public WithFactory {
protected:
    // Rows of "geometry,level,colour,text", in metres of UTM zone 30.
    void Sheet(const std::string& name, const std::string& rows, bool heights) {
        Write("sheet.csv", "WKT,Level,ColorIndex,Text\n" + rows);
        // Without the types in the .csvt file GDAL would take the level and the colour for text.
        Write("sheet.csvt", "WKT,Integer,Integer,String");
        create_directories((raiz / name).parent_path());
        // A metre has 100 units, so places are whole centimetres: 4470000 m is stored as
        // 447000000, which fits into 32 bits.
        Shell(
            "ogr2ogr -f DGN -dsco ORIGIN=0,0,0 -dsco SUB_UNITS_PER_MASTER_UNIT=100 -dsco UOR_PER_SUB_UNIT=1 "
            "-dsco 3D=" +
            std::string(heights ? "YES " : "NO ") + name + " sheet.csv");
    }

    // The two lines on level 3 both end at 440300 4470050, so they can be joined there.
    const std::string planimetry =
        "\"LINESTRING (440000 4470000,440100 4470050,440200 4470000,440300 4470050)\",3,1,\n"
        "\"LINESTRING (440900 4475000,440300 4470050)\",3,1,\n"
        "\"POLYGON ((441000 4471000,441050 4471000,441050 4471050,441000 4471000))\",44,2,\n"
        "\"POINT (442000 4472000)\",31,0,Madrid\n";
};

TEST_F(Sheets, ADrawingKeepsItsKindsLayersAndPlaces) {
    std::string longLine;
    // 200 vertices are more than one line string of a DGN file takes, so the line is stored in
    // parts and must come back whole.
    for (int i = 0; i < 200; i++) longLine += (i ? "," : "") + std::to_string(440000 + i) + " 4470000";
    for (const bool heights : {false, true}) {
        Sheet("a.dgn", planimetry + "\"LINESTRING (" + longLine + ")\",7,0,\n", heights);
        TCjtoPolilineasCoords set;
        TProyeccion utm;
        utm.Set_Proyeccion("UTM 30N");
        // The name is made of the level and the colour: the lines with 3 and 1 get layer 271. The
        // others match no name and keep their level as the layer.
        set.capas.AddLayer(271).nombre = "3-1-0-0";
        ReadDgn(In("a.dgn"), utm, 0, set, monitor);
        std::vector<std::tuple<int, int, int>> found;
        for (const TPolilineaCoords& feature : set.lineas)
            found.emplace_back(feature.tipo, feature.capa_id, feature.puntos.Numero());
        ASSERT_THAT(found, ElementsAre(std::tuple(POLIL__LINEA, 271, 4), std::tuple(POLIL__LINEA, 271, 2),
                                       std::tuple(POLIL__POLIGONO, 44, 4), std::tuple(POLIL__PUNTO, 31, 1),
                                       std::tuple(POLIL__LINEA, 7, 200)));
        EXPECT_STREQ(set[3].nombre, "Madrid");
        EXPECT_LT(Distancia(set[0].puntos[0], Place(-3.7068222, 40.3784265)), 1);

        CNIG_Unir_Rios(set);
        EXPECT_EQ(set.Numero(), 4);
        // The joined line reaches from one far end to the other, about 5080 m. The longer piece
        // alone has less than 5000.
        EXPECT_GT(Distancia(set[0].puntos[0], set[0].Vertices().back()), 5000);
        Write("cut.dgn", Read("a.dgn").substr(0, 1000));
        EXPECT_THROW(ReadDgn(In("cut.dgn"), utm, 0, set, monitor), std::runtime_error);
        // Removed so that the next round writes its drawing anew.
        remove(raiz / "a.dgn");
    }
}

TEST_F(Sheets, AJobWritesThemBandByBand) {
    Sheet("plan/X0559A1.dgn", planimetry, false);
    // Contours at 500 and 150 m, in a sheet of the same name as the one in plan.
    Sheet("alt/X0559A1.dgn",
          "\"LINESTRING Z (440000 4471000 500,441000 4471500 500)\",12,0,\n\"LINESTRING Z (440000 4472000 "
          "150,441000 4472500 150)\",12,0,\n",
          true);
    // The list names two sheets, but only 0559A1 has drawings, so the report must name the other
    // one.
    Write("aux/hojas.txt", "0559A1\t30\t40.0\t41.0\t-3.8\t-3.6\n0560A1\t30\t40.0\t41.0\t-3.6\t-3.4\n");
    NewMap();
    Road("", {{0, 0}, {100, 0}});
    ASSERT_TRUE(Vectors().GravateComo(In("aux/spain.mpv"), error, nullptr, nullptr));
    Write("spain.cnig_creator",
          "carpeta_planim=plan\ncarpeta_levels=alt\ncarpeta_rios=plan\ncarpeta_temp=.\ncarpeta_aux="
          "aux\ncarpeta_output=.\n"
          "lat1=40.3\nlon1=-3.8\nlat2=40.5\nlon2=-3.6\npinceladas=4\nnom_output=Spain\n");
    // The second run finds the files of the first and must succeed too.
    for (int run = 0; run < 2; run++) ASSERT_EQ(Job("spain.cnig_creator"), "");
    EXPECT_THAT(Read("Spain.txt"), HasSubstr("Hojas no encontradas PLANIM: 0560A1,"));
    OpenMap(In("Spain.mpvf"));
    // The first three layers come from the planimetry, as in the test above.
    for (const int layer : {271, 44, 31, 1061, 1062, 1051, 63}) {
        TRectCoord found;
        TElementoGPS* first = nullptr;
        EXPECT_TRUE(map->vectorMap->Busca_Elemento_Capa(layer, found, first, nullptr)) << layer;
    }
}

}  // namespace
