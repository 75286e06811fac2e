/*
 * Checks the tree of layers that a set of features is drawn with: scale limits, opacity, names and
 * ids, and what becomes of features when layers are replaced, removed, moved or merged. Each test
 * starts from the fixture's fresh set, adds layers by id and changes them directly or through
 * their numbered fields. A feature holds only a layer id at first; its pointer to the layer is
 * filled in when the set links them, for example in Crea_Rects, so a test must get that far before
 * it follows the pointer.
 */
#include "WithFeatures.h"
#include "formats/dbf/TParserDBF.h"
#include "polylines/layers/LayerOfNewFeatures.h"
#include "polylines/layers/TCapasPolilineasGlobal.h"

using Layers = WithFeatures;

TEST_F(Layers, ALayerShowsWithinItsOwnAndItsParentsLimits) {
    TCapaPolilineas &parent = set.capas.AddLayer(1), &layer = parent.Sublayers().AddLayer(2);
    Change(parent, CAMPO_LayerShowUpToScale, 1000);
    // The layer sets only the lower limit and its parent only the upper one, so the range 10 to
    // 1000 comes out only if both are consulted. The samples lie about 1% either side of a limit,
    // which leaves room for rounding.
    Change(layer, CAMPO_LayerShowFromScale, 10);
    for (const auto& [scale, shown] :
         {std::pair(9.9f, false), {10.1f, true}, {990.f, true}, {1010.f, false}}) {
        EXPECT_EQ(layer.EsPintable(scale, 0), shown) << scale;
        // The last argument is a power of two by which the scale was multiplied: 9.9 * 4 with 2
        // must answer like 9.9 with 0.
        EXPECT_EQ(layer.EsPintable(scale * 4, 2), shown) << scale;
        EXPECT_EQ(layer.EsPintablePixM(1 / scale, 0), shown) << scale;
        // The inverse scale as an integer with 20 fraction bits: 10.1 is passed as 1048576 / 10.1
        // = 103819.
        EXPECT_EQ(layer.EsPintablePixMi(int((1 << 20) / scale), 20), shown) << scale;
    }
    parent.visible2 = false;
    EXPECT_FALSE(layer.EsPintable(100, 0));
    // The field tells the layer's own limit, so the parent's 1000 doesn't show in it.
    EXPECT_STREQ(Value(layer, CAMPO_LayerShowUpToScale).texto, "No limit");
}

TEST_F(Layers, TransparencyIsTheOpacityTurnedRound) {
    TCapaPolilineas& layer = set.capas.AddLayer(1);
    // Opacity is 255 less the transparency, 100 giving 155, but it stops at 1: a choice of 255 is
    // stored as 1 and reads back as 254.
    const std::tuple<double, int, double> cases[] = {{0, 255, 0}, {100, 155, 100}, {255, 1, 254}};
    for (TElementoGPS* e :
         {static_cast<TElementoGPS*>(&layer), static_cast<TElementoGPS*>(&Polygon({Square(0, 0, 100)}))})
        for (const auto& [chosen, opacity, shown] : cases) {
            const bool isLayer = e == &layer;
            const TEnumCampo field = isLayer ? CAMPO_LayerTransparency : CAMPO_LineTransparency;
            Change(*e, field, chosen);
            EXPECT_EQ((isLayer ? layer.attr_dia : *set[0].attr_lines).alfa, opacity);
            EXPECT_EQ(Value(*e, field).valor, shown);
        }
    EXPECT_STREQ(Value(set.capas.AddLayer(77), CAMPO_LayerColour).texto, PtrIdiomaDef->Mapas[164]);
}

TEST_F(Layers, NamesAndIds) {
    EXPECT_STREQ(set.capas.AddLayer(LAYER_Contours).Nom__Elemento(), "Contour lines");
    EXPECT_STREQ(GetNombreCapa(ECapas(10032)), "Class B");
    EXPECT_STREQ(GetNombreCapa(ECapas(3090)), "Layer 3090");
    EXPECT_FALSE(GetNombreCapa(ECapas(3080)));
    set.capas.AddLayer(1).Sublayers().AddLayer(2).nombre = "Paths";
    // The search by name goes down into sublayers. An unknown name gets a new layer, here with id
    // 3, as 1 and 2 are taken.
    EXPECT_EQ(set.capas.BuscaId_o_Anyade("Paths"), 2);
    EXPECT_EQ(set.capas.BuscaId_o_Anyade("Rivers"), 3);
    TPolilineaCoords& line = Line({{0, 0}}, 12);
    set.Crea_Rects();
    EXPECT_STREQ(line.capa->nombre, "Layer-12");
    // The type is passed as text. Changing a layer's id has to carry its features along, or they
    // would point to a layer that is gone.
    Change(*line.capa, CAMPO_LayerType, 0, "8");
    EXPECT_EQ(line.capa_id, 8);
    // Contours, 1, 2 and 3 hold no features; 8 stays because of the line.
    EXPECT_EQ(set.EliminaCapasVacias(), 4);
}

TEST_F(Layers, OfOneNameAreToldApart) {
    TCapaPolilineas &first = set.capas.AddLayer(1), &second = set.capas.AddLayer(2).Sublayers().AddLayer(3);
    first.nombre = second.nombre = "Sea";
    VectorP<TValCampo> offered(4, 4);
    set.capas.Get_Lista_Campo(nullptr, CAMPO_LineLayer, offered);
    EXPECT_STREQ(offered[0].texto, "Sea");
    // Layer 2 takes index 1, since a parent is listed before its sublayers. The suffix exists only
    // in the offered list, not in the layer's name.
    EXPECT_STREQ(offered[2].texto, "Sea (2)");
    EXPECT_STREQ(Value(second, CAMPO_LayerName).texto, "Sea");  // to be changed
}

TEST_F(Layers, WhatIsDrawnDoesntVanishInTheGround) {
    const TColorIG sea(10, 20, 200), land(200, 220, 180);
    EXPECT_EQ(LayerOfNewFeatures(set.capas), 0);
    set.capas.Anyade(7, true, 0, &sea, &land, 1);
    EXPECT_EQ(LayerOfNewFeatures(set.capas), 7);
    // A line in the same colour as the land would be invisible on it, so this layer no longer
    // serves and one for drawings is made.
    set.capas.lista[0].attr_dia.color = land;
    const int own = LayerOfNewFeatures(set.capas);
    EXPECT_STREQ(set.capas.Busca(own)->nombre, "My drawings");
    set.capas.Busca(own)->attr_dia.ancho_pix = 8;
    set.capas.SetCapaActiva(nullptr);  // as files do that don't keep it
    EXPECT_EQ(LayerOfNewFeatures(set.capas), own);
    EXPECT_EQ(set.capas.Busca(own)->attr_dia.ancho_pix, 8);
    // A layer that was made active explicitly is used even though its line still has the colour of
    // the land.
    set.capas.SetCapaActiva(set.capas.Busca(7));
    EXPECT_EQ(LayerOfNewFeatures(set.capas), 7);
}

TEST_F(Layers, FeaturesOutliveTheirLayers) {
    TPolilineaCoords& line = Line({{0, 0}, {50, 0}}, 5);
    Line({{0, 90}, {50, 90}}, 6);
    set.Crea_Rects();
    // The copy isn't in the set, so nobody links it to the new layers; its pointer must turn null
    // rather than dangle when the old ones go.
    const TPolilineaCoords copy(line);
    ASSERT_TRUE(set.capas.Lee_vlay_Str("Layer0=5,Hidden,0,0,0,0,1,0,1,0\nLayer1=6,Other"));
    EXPECT_FALSE(copy.capa);
    EXPECT_EQ(Pick(25, 0), -1);
    EXPECT_STREQ(line.capa->nombre, "Hidden");
    // With false the features stay, and the line can be picked again as its hidden layer is gone.
    // With true they go with the layer.
    set.Elimina_Capa(set.capas.Busca(5), false);
    EXPECT_EQ(Pick(25, 0), 0);
    set.Elimina_Capa(set.capas.Busca(6), true);
    EXPECT_EQ(set.Numero(), 1);
}

TEST_F(Layers, ALayerIsNeverDroppedIntoItself) {
    TCapaPolilineas &top = set.capas.AddLayer(1), &below = top.Sublayers().AddLayer(2),
                    &other = set.capas.AddLayer(3);
    TParamsInsertaHijo how;
    EXPECT_FALSE(below.Aceptas_Drag(top, true) || below.Aceptas_Drag(top, false) ||
                 below.Inserta_Hijo(top, how, error));
    // The order is now other, top; so top is last and can't move further down.
    EXPECT_TRUE(set.capas.Desplaza_Orden_hijo(&other, -1));
    EXPECT_FALSE(set.capas.Desplaza_Orden_hijo(&top, 1));
    // A layer has to leave its old parent before it is inserted under the new one.
    ASSERT_TRUE(below.Aceptas_Drag(other, false) && set.capas.Saca_Hijo(other) &&
                below.Inserta_Hijo(other, how, error));
    EXPECT_TRUE(other.EsCapaIdoParents(1));
    TPolilineaCoords& line = Line({{0, 0}}, 3);
    set.Fusiona_Subcapas(top);
    EXPECT_EQ(line.capa.get(), &top);
}

TEST_F(Layers, GlobalTypesStyleLayersByTheirCodes) {
    // The first code is quoted because it contains a comma. Both codes end in 30A0, and the rows
    // differ in TYPE_ID: Pista styles layer 0x30A0 and Lago 0x1030A0.
    files.Set(
        "a.csv",
        "LAYNAME_ES,TYPE_ID,DIM,HEX_CODE,CLR_DAY2\nPista,4,1N,\"1,30A0\",FF0000\nLago,5,21,30A0,0000FF\n");
    Output("cd " + files.Ruta() + " && ogr2ogr -f 'ESRI Shapefile' types.dbf a.csv");
    TStringNomFitx::SetFolders("", files.Ruta().c_str(), "", "", "", "");
    TCapasPolilineasGlobal types;
    ASSERT_TRUE(types.Load_Types_dbf(nullptr));
    const TCapaPolilineas &line = set.capas.AddLayer(0x30A0), &area = set.capas.AddLayer(0x1030A0);
    set.capas.LinkaCapasGlobal(types, TCapasPolilineasMain::LinkByGarminCode);
    EXPECT_EQ(std::tuple(line.idcapa, line.dim, bool(line.bits.visible), line.attr_dia.color),
              std::tuple(0x30A0, 19, false, TColoresIG::LtRed));
    EXPECT_STREQ(area.nombre, "Lago");
}
