/*
 * Checks that features and layers survive being written and read, and that damaged files are
 * refused or at least do no harm. The expected files are put together byte by byte, independently
 * of the writers, so reader and writer can't agree on a common mistake. Data is read from these
 * bytes, compared field by field, written again and compared with the original bytes. The same
 * bytes, cut short or altered, then serve as bad input. Features pass through files in memory,
 * while layers use files on disk.
 */
#include "WithFeatures.h"
#include "elements/filetypes/TFicheroStreamElementoGPS.h"
#include "files/io/TFicheroZKVdatos.h"
#include "polylines/layers/TGestorCapas.h"
#include "support/Mutations.h"

namespace {

constexpr int kReadBinary = TFicheroZKV::MF_Read | TFicheroZKV::MF_Binary;

// Values as they lie in memory, and texts with their length and a zero.
template <class... Values>
std::string Bytes(const Values&... values) {
    // The C++ type of each argument decides its size in the file: 3 takes four bytes, 0.0 eight
    // and int8_t(3) one. Changing a literal's type therefore changes the format. Texts must be
    // literals, as "Old" becomes a length of 3, the letters and a zero, six bytes in all. A
    // std::string must be appended with +, because passing it would copy the object's memory
    // instead of its text.
    std::string bytes;
    const auto add = [&]<class T>(const T& value) {
        if constexpr (std::is_array_v<T>)
            bytes += Bytes(uint16_t(sizeof value - 1)) + std::string(value, sizeof value);
        else
            bytes.append(reinterpret_cast<const char*>(&value), sizeof value);
    };
    (add(values), ...);
    return bytes;
}

// Runs a writer on a file in memory and returns what it wrote. The size is passed on explicitly,
// since the bytes contain zeros.
std::string Written(const std::function<void(TFicheroZKV&)>& write) {
    TFicheroZKVdatos file(TFicheroZKV::MF_Write | TFicheroZKV::MF_Binary);
    write(file);
    int size = 0;
    const FileBuffer bytes = file.Cierra_Retornando_Ptr(size);
    return {reinterpret_cast<const char*>(bytes.get()), size_t(size)};
}

// Reads one feature from the bytes in the format of the given version, and returns false if the
// reader refuses them.
bool ReadRecord(TPolilineaCoords& feature, const std::string& bytes, int version) {
    TFicheroZKVdatos file(kReadBinary, bytes.data(), int(bytes.size()));
    return feature.Lee_Fitx_Polig(file, PROY_LatLon, version);
}

// Two vertices of three doubles each, with the altitude last, so the second vertex has the
// altitude 20.
const std::string kVertices = Bytes(3, 2, 0.0, 0.0, 10.0, 0.0, 0.0, 20.0);
// The old format stores as doubles and ints much of what the new one packs into floats and bytes.
// Both records hold the same line attributes, so one expected value does for both.
const std::string kOldRecord =
    Bytes(255, 65280, 2, 3, 7, 50.0, "Old", 0.2, int8_t(-1), 100.0, 120.f, short(6), 0.0) + kVertices;
const std::string kNewRecord =
    Bytes(int8_t(15), 7, "New", int8_t(1), int8_t(4)) +
    Bytes(255, 65280, int8_t(2), int8_t(3), 50.f, 0.2f, 100.f, 120.f, int8_t(6)) +
    Bytes(short(12), short(45)) + Bytes(2, 1, 1) +
    Bytes(9, 1, 2, 3, 4, short(5), short(6), short(7), short(8), int64_t(1) << 40, short(4464), "12;") +
    Bytes(int8_t(0), int8_t(0)) + kVertices;

// Sublayers lie in the middle of their parent's record, after a flag that says whether there are
// any, and the parent's remaining values follow them.
std::string LayerRecord(int id, const std::string& sublayers) {
    return Bytes(id, 255, 65280, true, 500.0, "Roads|Vías", 0.2, int8_t(2), int8_t(3), 8.0, short(6), 1.0, "",
                 int8_t(2), 25.f, -1, !sublayers.empty()) +
           sublayers + Bytes(int8_t(0), int8_t(1), int8_t(1), 42, 12.f, 128, 64);
}

// Layer 7 with layer 8 inside it. The -1 ends the list of sublayers, the last 7 is the id of the
// active layer, and the size in front counts everything after itself.
std::string LayerBlock(const std::string& sharedName = Bytes("")) {
    const std::string rest = sharedName + Bytes("English,Español", 18, 1) +
                             LayerRecord(7, Bytes(18, 1) + LayerRecord(8, "") + Bytes(-1)) + Bytes(7);
    return Bytes(18, int(rest.size())) + rest;
}

}  // namespace

using Files = WithFeatures;

TEST_F(Files, RecordsMadeByHandAreReadAndWrittenAgain) {
    for (const auto& [bytes, version] : {std::pair(kOldRecord, 20), {kNewRecord, 31}}) {
        TPolilineaCoords feature;
        ASSERT_TRUE(ReadRecord(feature, bytes, version));
        // The opacity 0.2 in the records becomes 51, a fifth of 255.
        EXPECT_TRUE((*feature.attr_lines == TAttrLines{255, 65280, 2, 6, 51, 3, -1, nullptr, 50, 100, 120}));
        EXPECT_EQ(std::tuple(feature.tipo, feature.capa_id, feature.puntos[1].alt),
                  std::tuple(POLIL__POLIGONO, 7, 20));
        if (version == 31) {
            EXPECT_EQ(
                std::tuple(feature.ext_routing->end_restrict_1, feature.attr_font->angulo, feature.nivel),
                std::tuple(3, 45, 4));
        }
        EXPECT_EQ(
            Written([&, v = version](TFicheroZKV& file) { feature.Guarda_Fitx_Polig(file, PROY_LatLon, v); }),
            bytes);

        // Every shorter beginning of the record must be refused, from no bytes at all to all but
        // the last one.
        for (size_t length = 0; length < bytes.size(); length++) {
            TPolilineaCoords cut;
            EXPECT_FALSE(ReadRecord(cut, bytes.substr(0, length), version)) << length;
        }
        // Damaged bytes may still make a readable record, so no result is expected here. Features
        // that do get through are measured and painted, because wrong counts or values would do
        // their damage there.
        ForEachMutation(bytes, 300, [&, v = version](const std::string& damaged) {
            if (TPolilineaCoords read; ReadRecord(read, damaged, v))
                read.Area(), read.Pinta(view, PAINT_Editing, 0, -1, nullptr, true);
        });
    }
}

TEST_F(Files, AStreamKeepsIslandsAndKilometres) {
    TPolilineaCoords& polygon =
        Polygon({{{0, 0}, {0, 90}, {90, 90}, {90, 0}}, {{10, 10}, {10, 20}, {20, 20}}});
    set.Crea_Rects();
    polygon.SetTipoDatoAux(TPolilineaCoords::kKilometreValues);
    polygon.SetEditStringParam(1, "12.5");
    const std::string bytes = Written([&](TFicheroZKV& file) {
        TFicheroStreamElementoGPS stream(file);
        polygon.GravaStream(stream);
    });
    TPolilineaCoords copy;
    // Reads the whole stream first and then one byte less into the same copy. The second reading
    // must report failure, but the copy still has both rings, closed to 5 and 4 entries, and its
    // kilometre value.
    for (const size_t missing : {0, 1}) {
        TFicheroZKVdatos file(kReadBinary, bytes.data(), int(bytes.size() - missing));
        TFicheroStreamElementoGPS stream(file);
        EXPECT_EQ(copy.LeeStream(stream), !missing);
        EXPECT_THAT(Rings(copy), ElementsAre(5, 4));
        EXPECT_EQ(copy.puntos[1].GetDatoAux(copy.tipo_dato_aux), 12.5);
    }
}

TEST_F(Files, LayersMadeByHandSurviveBothForms) {
    ASSERT_TRUE(set.capas.Lee(files.Set("a.vlayb", LayerBlock()), error, nullptr)) << error.c_str();
    const TCapaPolilineas& layer = *set.capas.Busca(8);
    EXPECT_STREQ(layer.Nom__Elemento(), "Roads");
    EXPECT_EQ(std::tuple(layer.attr_dia.alfa, layer.attr_noche.color.color, layer.velocidad, layer.hay_dist),
              std::tuple(51, 128u, 25, true));

    // Takes the layers from the binary form to the text form and back. If the final bytes equal
    // the first ones, nothing has been lost on either way.
    ASSERT_TRUE(set.capas.GravateComo(files / "b.vlay", error, nullptr, nullptr));
    EXPECT_THAT(
        files.Lee("b.vlay"),
        testing::HasSubstr(
            "    <Layers>\r\n      Layer0=8,Roads|Vías,255,65280,1,500.0000,0.2000,2,3,8.0000,1.0000,,6,2,"
            "25.0000,-1,0,42,1,FFFFFFFFFFFFFFFF,1,12.0000,128,64\r\n    </Layers>\r\n</Layers>\r\n"));
    TCapasPolilineasMain other;
    ASSERT_TRUE(other.Lee(files / "b.vlay", error, nullptr));
    // The binary form ends with the id of the active layer, so layer 7 must be made active before
    // the bytes can match.
    other.SetCapaActiva(other.Busca(7));
    ASSERT_TRUE(other.GravateComo(files / "c.vlayb", error, nullptr, nullptr));
    EXPECT_EQ(files.Lee("c.vlayb"), LayerBlock());
    // The folder doesn't exist, and the failure to write must be reported.
    EXPECT_FALSE(other.GravateComo(files / "none/c.vlay", error, nullptr, nullptr));
}

TEST_F(Files, BadLayerFilesChangeNothing) {
    // Layer 99 serves as a marker: it must still be there after all the refused files, so a failed
    // reading may not clear or half replace the layers.
    set.capas.AddLayer(99);
    const std::string whole = LayerBlock();
    for (size_t length = 0; length < whole.size(); length++)
        EXPECT_FALSE(set.capas.Lee(files.Set("cut.vlayb", whole.substr(0, length)), error, nullptr))
            << length;
    EXPECT_THAT(error.c_str(), testing::HasSubstr("cut.vlayb"));
    // Each round wraps one more layer around the block made so far, 200 deep, which would exhaust
    // the stack of a reader that follows any depth.
    std::string deep = Bytes(18, 0, -1), deepText;
    for (int i = 0; i < 200; i++)
        deep = Bytes(18, 1) + LayerRecord(i, deep) + Bytes(-1), deepText += "<Layers>\nLayer0=1,a\n";
    EXPECT_FALSE(set.capas.Lee(files.Set("deep.vlayb", Bytes(17, "") + deep), error, nullptr));
    EXPECT_FALSE(set.capas.Lee(files.Set("letter.vlay", "Dear Lucy,\nLove\n"), error, nullptr));
    EXPECT_TRUE(set.capas.Busca(99));

    // Text nested just as deep is accepted, so this comes after the check for layer 99.
    EXPECT_TRUE(set.capas.Lee_vlay_Str(deepText.c_str()));
    ForEachMutatedFile("m.vlayb", whole, 300,
                       [&](const TStringNomFitx& file) { set.capas.Lee(file, error, nullptr); });
}

TEST_F(Files, MapsShareALayerFileByItsWholePath) {
    // All three maps name the same layer file, but the name is relative to the map. The first two
    // lie in folder a and the third in b, so only the first two mean the same file.
    const std::string block = LayerBlock(Bytes("shared.vlayb"));
    files.Set("a/shared.vlayb", LayerBlock()), files.Set("b/shared.vlayb", LayerBlock());
    TGestorCapas manager;
    TCjtoPolilineasCoords maps[3];
    TCapasPolilineasMain* layers[3];
    for (int i = 0; i < 3; i++) {
        TFicheroZKVdatos file(kReadBinary, block.data(), int(block.size()));
        layers[i] = new TCapasPolilineasMain(&maps[i]);
        // The pointer is passed by its address because the manager may exchange the new object for
        // one it has already loaded.
        ASSERT_TRUE(manager.Lee(file, files / (i < 2 ? "a/x.mpvf" : "b/x.mpvf"), &layers[i], error, nullptr,
                                nullptr));
        EXPECT_TRUE(file.eof());
    }
    EXPECT_TRUE(layers[0] == layers[1] && layers[0] != layers[2]);
    EXPECT_TRUE(manager.Descarga(layers[0], &maps[0]));
    // The layers outlive the first map, and their parent must now be the map that still uses them,
    // not the one that let go.
    EXPECT_EQ(layers[1]->padre, &maps[1]);
    manager.Descarga(layers[1], &maps[1]), manager.Descarga(layers[2], &maps[2]);
    manager.DescargaNoUsados();
    EXPECT_EQ(manager.Numero(), 0);
}
