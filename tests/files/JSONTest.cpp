/*
 * Checks CJSON from both ends: text is parsed and asked for its values by name, and trees are
 * built in memory and printed. The last test joins the two, since what was built is printed,
 * parsed and printed again, and both compact texts must agree. The printing tests go through one
 * helper, which turns either layout into a string that can be compared.
 */
#include <cmath>

#include <gtest/gtest.h>

#include "files/markup/CJSON.h"

// A failed print counts as a test failure here but doesn't stop the test. The text is copied into
// a std::string before the local DString goes.
static std::string Write(const CJSON& json, bool formato = false) {
    DString t;
    EXPECT_TRUE(formato ? json.Print(t) : json.PrintUnformatted(t));
    return t.c_str();
}

TEST(JSON, ReadsValuesByTheirNames) {
    CJSON json;
    ASSERT_TRUE(json.Parse(
        R"( {"t": "a\n\u00f1\"", "n": -7.5, "big": 9007199254740993, "si": true, "no": false, "nada": null,
                               "lista": [1, {"x": "dos"}, []]} )"));
    EXPECT_STREQ(json.GetObjectValueString("t"), "a\nñ\"");
    EXPECT_EQ(json.GetObjectValueString("falta"), nullptr);
    EXPECT_STREQ(json.GetObjectValueString("n"), "");
    EXPECT_EQ(json.GetObjectValueInt("n"), -7);
    EXPECT_EQ(json.GetObjectValueDouble("n"), -7.5);
    // This is 2^53 + 1, which a double can't hold, so the whole number must survive apart from the
    // floating one.
    EXPECT_EQ(json.GetObjectValueInt64("big"), 9007199254740993);
    EXPECT_EQ(json.GetObjectValueInt("falta"), 0);
    EXPECT_TRUE(json.GetObjectValueTrue("si"));
    for (const char* nombre : {"no", "nada", "n", "falta"})
        EXPECT_FALSE(json.GetObjectValueTrue(nombre)) << nombre;
    CJSON* lista = json.GetObjectItem("lista");
    ASSERT_EQ(lista->GetArraySize(), 3);
    EXPECT_STREQ(lista->GetArrayItem(1)->GetObjectValueString("x"), "dos");
    EXPECT_EQ(lista->GetArrayItem(3), nullptr);
    EXPECT_EQ(lista->GetObjectItem("x"), nullptr);

    ASSERT_TRUE(json.Parse("\"solo\""));
    EXPECT_STREQ(json.GetValueString(), "solo");
    // Byte F1 is ñ in code page 1252, so the text must reach the parser converted.
    EXPECT_TRUE(json.Parse(DString("\"\xF1\"", -1, 1252)));
    EXPECT_STREQ(json.GetValueString(), "ñ");
    // The last text opens 100000 arrays. It must be refused as an error and not use up the stack
    // by nesting.
    for (const std::string& bad : {std::string(), std::string("{"), std::string("[1,]"),
                                   std::string("{\"a\":1} x"), std::string(100000, '[')}) {
        EXPECT_FALSE(json.Parse(bad.c_str())) << bad.substr(0, 9);
        // The "ñ" of the last good parse must be gone too; a failed one leaves no old value
        // behind.
        EXPECT_STREQ(json.GetValueString(), "");
    }
}

TEST(JSON, WritesNumbersInTheirShortestSafeForm) {
    // Whole numbers are written without a point, even 1e20, and -0.0 loses its sign. Fractions get
    // seven decimals or, when very small or large, an exponent: 1234567890.5 becomes 1.234568e+09.
    // JSON has no NaN, so that becomes null.
    const std::pair<double, const char*> cases[] = {
        {3, "3"},
        {-0.0, "0"},
        {-2147483647, "-2147483647"},
        {3e9, "3000000000"},
        {1e20, "100000000000000000000"},
        {0.5, "0.5000000"},
        {1.0 / 3, "0.3333333"},
        {0.00000025, "2.500000e-07"},
        {1234567890.5, "1.234568e+09"},
        {NAN, "null"},
    };
    for (const auto& [numero, texto] : cases) {
        const std::unique_ptr<CJSON> json(CJSON::CreateNumber(numero));
        EXPECT_EQ(Write(*json), texto);
    }
}

TEST(JSON, WhatIsBuiltReadsBack) {
    const std::unique_ptr<CJSON> json(CJSON::CreateObject());
    json->AddStringToObject("t", "\"\\\r\n\t\x01ñ");
    json->AddNumberToObject("n", 1.5);
    json->AddTrueToObject("si");
    json->AddNullToObject("nada");
    // Items go into the tree as bare pointers, and the test frees just the root.
    CJSON* lista = CJSON::CreateArray();
    lista->AddItemToArray(CJSON::CreateNumber(1));
    lista->AddItemToArray(CJSON::CreateObject());
    lista->AddItemToArray(CJSON::CreateNumber(2));
    json->AddItemToObject("lista", lista);
    const std::string texto =
        R"({"t":"\"\\\r\n\t\u0001ñ","n":1.5000000,"si":true,"nada":null,"lista":[1,{},2]})";
    EXPECT_EQ(Write(*json), texto);
    // Object members stand on lines of their own, but an array stays on one line.
    EXPECT_EQ(Write(*json, true),
              "{\n  \"t\": \"\\\"\\\\\\r\\n\\t\\u0001ñ\",\n  \"n\": 1.5000000,\n  \"si\": true,\n  \"nada\": "
              "null,\n"
              "  \"lista\": [1, {}, 2]\n}\n");
    CJSON readTime;
    ASSERT_TRUE(readTime.Parse(Write(*json, true).c_str()));
    EXPECT_EQ(Write(readTime), texto);
}
