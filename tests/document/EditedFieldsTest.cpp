// What the properties offer for editing is kept by the file.
#include "WithDocument.h"
#include "elements/fields/Fields.h"
#include "elements/fields/TCampos.h"
#include "elements/fields/TValCampo.h"

class EditedFields : public WithDocument, public testing::WithParamInterface<const char*> {
protected:
    static std::string TextOf(TElementoGPS& e, TEnumCampo field) {
        TValCampo value;
        e.Retorna_Val_Campo_Global1(field, value, false, false);
        return value.texto.c_str();
    }

    // Into another value than it has: from its list, or what a user might type. False: it takes none of them.
    static bool Change(TElementoGPS& e, TEnumCampo field) {
        const std::string before = TextOf(e, field);
        VectorP<TValCampo> values(10, 10, true);
        if (e.Hay_Lista_Campo(field)) e.Get_Lista_Campo(nullptr, field, values);
        for (const char* typed : {"3", "1", "0", "Edited", "05-06-2023", "13:00:00"})
            values.Anyade(new TValCampo(atoi(typed), typed, nullptr));
        for (TValCampo& value : values) {
            DString error;
            e.Modifica_Campo_Global2(field, value, error);
            if (TextOf(e, field) != before) return true;
        }
        return false;
    }

    TElementoGPS* Make(const Path& file) {
        const std::string kind = file.stem();
        if (kind == "track") return NewTrack(file);
        auto* const list =
            kind == "route" ? new TRuta(nullptr) : static_cast<TBalizasBase*>(new TBalizas(nullptr));
        for (int i = 0; i < 3; i++) AddWaypoint(*list, std::string(1, char('A' + i)).c_str(), 2, 41 + i);
        return list;
    }

    // The file and the first of its waypoints.
    std::vector<TElementoGPS*> Reopen(const Path& file) {
        TStringNomFitx name = file.c_str();
        TElementoGPS* const e = root.LoadElement(name, nullptr, nullptr, nullptr);
        if (!e) return {};
        if (e->Tipo() == OBJ_Track) return {e};
        return {e, &dynamic_cast<TBalizasBase&>(*e)[0]};
    }
};

TEST_P(EditedFields, StayAfterSavingAndOpening) {
    const Path file = raiz / GetParam();
    Save(Make(file), file);
    std::vector<TElementoGPS*> elements = Reopen(file);
    ASSERT_FALSE(elements.empty());
    std::map<std::pair<size_t, TEnumCampo>, std::string> edited;
    for (size_t i = 0; i < elements.size(); i++) {
        TCampos rows;
        elements[i]->Obten_Campos_Props(rows);
        rows.Cancela_Forma_Arbol();
        for (const TDatosCampo& row : rows)
            if (elements[i]->Campo_Global_Editable(row.campo) && Change(*elements[i], row.campo))
                edited[{i, row.campo}];
    }
    EXPECT_GT(edited.size(), 3u);
    for (auto& [field, text] : edited) text = TextOf(*elements[field.first], field.second);
    ASSERT_TRUE(elements[0]->GravateI(error, nullptr)) << error.c_str();
    root.DeleteElement(elements[0], 0);
    elements = Reopen(file);
    ASSERT_FALSE(elements.empty());
    for (const auto& [field, text] : edited)
        EXPECT_EQ(TextOf(*elements[field.first], field.second), text) << field.second;
}

INSTANTIATE_TEST_SUITE_P(Of, EditedFields,
                         testing::Values("track.trk", "track.gpx", "waypoints.wpt", "waypoints.gpx",
                                         "route.rte", "route.gpx"));
