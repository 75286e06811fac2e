#pragma once
#include <memory>

#include "base/Vectors.h"

class CJSON;
class TValCampo;
enum TEnumCampo : int;

// How a track is classified in one respect: language, difficulty, activity, rating, cyclability, circular or
// terrain (CAMPO_CategoryLanguage to CAMPO_CategoryTerrain). The values stand in stored files.
class TCategoria {
public:
    static const TEnumCampo kFirst, kLast;

    TEnumCampo campo;
    int valor;      // -1: not set
    bool multiple;  // `valor` is a set: bit n stands for value n

    explicit TCategoria(TEnumCampo field, signed char value = -1, bool single = false);
    TCategoria(const TCategoria&) = default;
    TCategoria& operator=(const TCategoria& other);  // `multiple` follows from the field
    TCategoria& operator=(int value);                // of a set: this value alone
    TCategoria& operator=(const DString& numbers);   // of a set: "1,3"
    void Set_Default_Value() { valor = Get_Default_Value(campo); }

    void Get_Descripcion(DString& text, bool numbers = false) const;  // `numbers` counts for sets only
    void Get_Lista_Campo(VectorP<TValCampo>& choices) const;          // appends
    bool TrackFiltrado() const;                                       // it passes the user's filter

    static bool IsCategory(TEnumCampo field);
    static int Get_Default_Value(TEnumCampo field);
    static int Get_Min_Value(TEnumCampo field);
    static int Get_Max_Value(TEnumCampo field);
    // the value shown at that place of the list
    static int Get_Ordered_Value(TEnumCampo field, int position);
    static const char* GetCategotyType(TEnumCampo field);  // its key: "activity"
    static std::unique_ptr<CJSON> Get_Descripciones();     // all categories with their values
};
