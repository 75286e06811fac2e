/*
 * Checks the collection of open maps: which one answers for a place, in what order they lie, which
 * is primary and when one gives way to another. Tests write their own map files, open them into
 * the shared collection and ask it or a single map for the outcome. Later steps in a test build on
 * the order and number of maps left by earlier ones.
 */
#include "WithMaps.h"
#include "charts/photos/TJpegExif.h"
#include "commands/Commands.h"
#include "drawing/DrawingHooks.h"
#include "elements/fields/Fields.h"
#include "elements/fields/TCampos.h"
#include "elements/fields/TValCampo.h"

namespace {

class OpenMaps : public WithMaps {
protected:
    std::vector<std::string> FrontToBack() const {
        std::vector<std::string> names;
        for (const TMapa* map : maps.DisplayOrder())
            names.emplace_back(map->nombre.nom_fitx_sinext().c_str());
        return names;
    }
};

TEST_F(OpenMaps, TheFrontMapAnswersForAPlaceAndThePrimaryIsChosenApart) {
    TMapa &a = Open(UsualMap("a")), &b = Open(UsualMap("b", 40, kWest + 3000));
    // a covers 0 to 6000 m east and b 3000 to 9000, so both cover 4000, where b answers because it
    // was opened last.
    const auto at = [&](double east) { return maps.Busca_Mapa_En(Ground(east, 1000), 0, 0, nullptr, 0); };
    EXPECT_THAT((std::vector{at(1000), at(4000), at(20000)}), ElementsAre(&a, &b, nullptr));

    maps.Set_Primario(&b);
    // Swaps the two maps: a now answers at 4000 while b stays primary.
    maps.Alternar_Mapas();
    EXPECT_THAT(FrontToBack(), ElementsAre("a", "b"));
    EXPECT_EQ(at(4000), &a);
    EXPECT_EQ(maps.Primario(), &b);
    EXPECT_FALSE(maps.Desplaza_Orden_hijo(&a, -1));
    EXPECT_EQ(maps.Busca_Mapa(files / "a.imp"), &a);
    EXPECT_NEAR(maps.Escala_Dib(), 0.1, 0.001);

    maps.Cierra__Chart(&b, false);
    EXPECT_EQ(maps.Primario(), &a);
}

TEST_F(OpenMaps, ANewMapReplacesOnlyEmptyOnesUntilTheLimit) {
    Config->Mapa.MapsMaxNumber = 2;
    TMapa& emptied = Open(UsualMap("a"));
    Open(UsualMap("b"));
    // Once emptied, this is the map that c may replace; b, which holds something, stays. Only d
    // then meets the limit of 2.
    emptied.Nuevo();
    maps.Set_Primario(&emptied);
    Open(UsualMap("c"));
    EXPECT_THAT(FrontToBack(), ElementsAre("c", "b"));
    Open(UsualMap("d"));
    EXPECT_EQ(maps.Numero(), 2);

    TMapa lost;
    ASSERT_WORKS(
        lost.LeeEx(files.Set("lost.imp", MapText("Bitmap=lost.bmp")), error, nullptr, true, nullptr));
    // Reading lost.imp worked without its picture, but adding the map needs it and fails, which
    // must not cost an open map.
    EXPECT_FALSE(maps.Anyade_Chart(&lost, error, &monitor, nullptr));
    EXPECT_EQ(maps.Numero(), 2);

    maps.Cierra_Todos_Nuevo();
    EXPECT_TRUE(maps.Numero() == 1 && maps.Primario()->Es_Vacio());
}

// The corners of the upright picture are the same on the ground, wherever they are stored.
TEST_F(OpenMaps, APhotoOfAMapIsSeenUpright) {
    DrawingHooks.NewExif = [] { return std::make_unique<TJpegExif>(); };
    // With 3 the picture is stored upside down, so the corner at 0,0 is found at 600,400. 6 and 8
    // are quarter turns, so 600 counts along the other side.
    for (const auto& [orientation, first, last] : {std::tuple(1, "0,0", "600,400"),
                                                   {3, "600,400", "0,0"},
                                                   {6, "0,600", "400,0"},
                                                   {8, "400,0", "0,600"}}) {
        std::string text = MapText("Bitmap=photo.bmp");
        text.replace(text.find("P0=0,0"), 6, std::string("P0=") + first);
        text.replace(text.find("P1=600,400"), 10, std::string("P1=") + last);
        // This writes photo.imp too, so it has to come before the changed text is stored under
        // that name.
        UsualMap("photo");
        TMapa& map = Open(files.Set("photo.imp", text));
        ASSERT_TRUE(map.image);
        map.image->SetOrientation(orientation);
        EXPECT_NEAR(map.Get_Angulo_Proy_BMP(), 0, 0.01) << orientation;
        maps.Cierra__Chart(&map, false);
    }
}

TEST_F(OpenMaps, AnImageIsFetchedAnewByItsPeriod) {
    TMapa& map = Open(UsualMap("radar"));
    map.reloadPeriod = 0.01;
    Sheet{.blue = 200}.Save(files / "radar.bmp");
    // The new file is picked up only once the period has passed, so this keeps asking until its
    // blue appears.
    EXPECT_TRUE(Eventually([&] {
        map.ReloadWhenDue();
        return map.GetColor(Ground(100, 100), nullptr).Blue() == 200;
    }));
}

TEST_F(OpenMaps, AMapHasPropertiesAndAMenu) {
    TMapa& map = Open(UsualMap("scan"));
    std::vector<std::string> shown;
    for (TElementoGPS* element : std::initializer_list<TElementoGPS*>{&map, &maps}) {
        TCampos fields;
        element->Obten_Campos_Props(fields);
        // AnyadeSubCampos can lengthen fields during the walk, so the count is read anew each time
        // and items are reached by index.
        for (int i = 0; i < fields.Numero(); i++) {
            TValCampo value;
            element->AnyadeSubCampos(fields, fields[i].campo);
            element->Retorna_Val_Campo_Global1(fields[i].campo, value, true, false);
            DString name;
            Nombre_Campo(fields[i].campo, name, 0);
            shown.push_back(std::string(name.c_str()) + " = " + value.texto.c_str());
        }
        TVectorComandas menu;
        element->SetMenuPopup(menu, {}, 0);
        EXPECT_GT(menu.Numero(), 0);
    }
    EXPECT_THAT(shown, testing::IsSupersetOf({"Size on the ground = 6000.0 m x 4000.0 m",
                                              "Size in pixels = 600 x 400", "Projection = UTM Zone 31",
                                              "Show from scale = No limit", "Open maps = 1"}));
}

}  // namespace
