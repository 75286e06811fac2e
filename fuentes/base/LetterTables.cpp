#include <array>
#include <string_view>
#include <utility>

#include "base/TCodePageHelper.h"

// The letters of Latin, Greek and Cyrillic, each below its counterpart.

namespace {

// Formatting would break these lines anew each time.
// clang-format off
constexpr std::u16string_view minusculas =
    u"àáâãäåæçèéêëìíîïðñòóôõöøùúûüýþÿāăąćĉċčďđēĕėęěĝğġģĥħĩīĭįĳĵķĺļľŀłńņňŋōŏőœŕŗřśŝşšţťŧũūŭůűųŵŷźżžƀƃƅƈ"
    u"ƌƒƕƙƚƞơƣƥƨƭưƴƶƹƽƿǆǉǌǎǐǒǔǖǘǚǜǝǟǡǣǥǧǩǫǭǯǳǵǹǻǽǿȁȃȅȇȉȋȍȏȑȓȕȗșțȝȟȣȥȧȩȫȭȯȱȳȼɂɇɉɋɍɏͱͳͷͻͼͽάέήίαβγδεζηθικ"
    u"λμνξοπρστυφχψωϊϋόύώϗϙϛϝϟϡϣϥϧϩϫϭϯϲϳϸϻабвгдежзийклмнопрстуфхцчшщъыьэюяѐёђѓєѕіїјљњћќѝўџѡѣѥѧѩѫѭѯѱѳѵѷ"
    u"ѹѻѽѿҁҋҍҏґғҕҗҙқҝҟҡңҥҧҩҫҭүұҳҵҷҹһҽҿӂӄӆӈӊӌӎӏӑӓӕӗәӛӝӟӡӣӥӧөӫӭӯӱӳӵӷӹӻӽӿḁḃḅḇḉḋḍḏḑḓḕḗḙḛḝḟḡḣḥḧḩḫḭḯḱḳḵḷḹḻḽḿ"
    u"ṁṃṅṇṉṋṍṏṑṓṕṗṙṛṝṟṡṣṥṧṩṫṭṯṱṳṵṷṹṻṽṿẁẃẅẇẉẋẍẏẑẓẕạảấầẩẫậắằẳẵặẹẻẽếềểễệỉịọỏốồổỗộớờởỡợụủứừửữựỳỵỷỹỻỽỿ";
constexpr std::u16string_view mayusculas =
    u"ÀÁÂÃÄÅÆÇÈÉÊËÌÍÎÏÐÑÒÓÔÕÖØÙÚÛÜÝÞŸĀĂĄĆĈĊČĎĐĒĔĖĘĚĜĞĠĢĤĦĨĪĬĮĲĴĶĹĻĽĿŁŃŅŇŊŌŎŐŒŔŖŘŚŜŞŠŢŤŦŨŪŬŮŰŲŴŶŹŻŽɃƂƄƇ"
    u"ƋƑǶƘȽȠƠƢƤƧƬƯƳƵƸƼǷǄǇǊǍǏǑǓǕǗǙǛƎǞǠǢǤǦǨǪǬǮǱǴǸǺǼǾȀȂȄȆȈȊȌȎȐȒȔȖȘȚȜȞȢȤȦȨȪȬȮȰȲȻɁɆɈɊɌɎͰͲͶϽϾϿΆΈΉΊΑΒΓΔΕΖΗΘΙΚ"
    u"ΛΜΝΞΟΠΡΣΤΥΦΧΨΩΪΫΌΎΏϏϘϚϜϞϠϢϤϦϨϪϬϮϹͿϷϺАБВГДЕЖЗИЙКЛМНОПРСТУФХЦЧШЩЪЫЬЭЮЯЀЁЂЃЄЅІЇЈЉЊЋЌЍЎЏѠѢѤѦѨѪѬѮѰ"
    u"Ѳ"
    u"Ѵ"
    u"Ѷ"
    u"ѸѺѼѾҀҊҌҎҐҒҔҖҘҚҜҞҠҢҤҦҨҪҬҮҰҲҴҶҸҺҼҾӁӃӅӇӉӋӍӀӐӒӔӖӘӚӜӞӠӢӤӦӨӪӬӮӰӲӴӶӸӺӼӾḀḂḄḆḈḊḌḎḐḒḔḖḘḚḜḞḠḢḤḦḨḪḬḮḰḲḴḶḸḺḼḾ"
    u"ṀṂṄṆṈṊṌṎṐṒṔṖṘṚṜṞṠṢṤṦṨṪṬṮṰṲṴṶṸṺṼṾẀẂẄẆẈẊẌẎẐẒẔẠẢẤẦẨẪẬẮẰẲẴẶẸẺẼẾỀỂỄỆỈỊỌỎỐỒỔỖỘỚỜỞỠỢỤỦỨỪỬỮỰỲỴỶỸỺỼỾ";
constexpr std::u16string_view acentuadas =
    u"ÀÁÂÃÄÅÇÈÉÊËÌÍÎÏÑÒÓÔÕÖÙÚÛÜÝàáâãäåçèéêëìíîïñòóôõöùúûüýÿĀāĂăĄąĆćĈĉĊċČčĎďĒēĔĕĖėĘęĚěĜĝĞğĠġĢģĤĥĨĩĪīĬĭĮ"
    u"įİĴĵĶķĹĺĻļĽľŃńŅņŇňŌōŎŏŐőŔŕŖŗŘřŚśŜŝŞşŠšŢţŤťŨũŪūŬŭŮůŰűŲųŴŵŶŷŸŹźŻżŽžƠơƯưǍǎǏǐǑǒǓǔǕǖǗǘǙǚǛǜǞǟǠǡǦǧǨǩǪǫǬ"
    u"ǭǰǴǵǸǹǺǻǾǿȀȁȂȃȄȅȆȇȈȉȊȋȌȍȎȏȐȑȒȓȔȕȖȗȘșȚțȞȟȦȧȨȩȪȫȬȭȮȯȰȱȲȳΆΈΉΊΌΎΏΐΪΫάέήίΰϊϋόύώЀЁЍѐёѝḀḁḂḃḄḅḆḇḈḉḊḋḌḍḎḏ"
    u"ḐḑḒḓḔḕḖḗḘḙḚḛḜḝḞḟḠḡḢḣḤḥḦḧḨḩḪḫḬḭḮḯḰḱḲḳḴḵḶḷḸḹḺḻḼḽḾḿṀṁṂṃṄṅṆṇṈṉṊṋṌṍṎṏṐṑṒṓṔṕṖṗṘṙṚṛṜṝṞṟṠṡṢṣṤṥṦṧṨṩṪṫṬṭṮṯ"
    u"ṰṱṲṳṴṵṶṷṸṹṺṻṼṽṾṿẀẁẂẃẄẅẆẇẈẉẊẋẌẍẎẏẐẑẒẓẔẕẖẗẘẙẠạẢảẤấẦầẨẩẪẫẬậẮắẰằẲẳẴẵẶặẸẹẺẻẼẽẾếỀềỂểỄễỆệỈỉỊịỌọỎỏỐốỒồỔổ"
    u"ỖỗỘộỚớỜờỞởỠỡỢợỤụỦủỨứỪừỬửỮữỰựỲỳỴỵỶỷỸỹØøĐđŁłĦħŦŧÐðı";
constexpr std::u16string_view sin_acento =
    u"AAAAAACEEEEIIIINOOOOOUUUUYaaaaaaceeeeiiiinooooouuuuyyAaAaAaCcCcCcCcDdEeEeEeEeEeGgGgGgGgHhIiIiIiI"
    u"iIJjKkLlLlLlNnNnNnOoOoOoRrRrRrSsSsSsSsTtTtUuUuUuUuUuUuWwYyYZzZzZzOoUuAaIiOoUuUuUuUuUuAaAaGgKkOoO"
    u"ojGgNnAaOoAaAaEeEeIiIiOoOoRrRrUuUuSsTtHhAaEeOoOoOoOoYyΑΕΗΙΟΥΩιΙΥαεηιυιυουωЕЕИееиAaBbBbBbCcDdDdDd"
    u"DdDdEeEeEeEeEeFfGgHhHhHhHhHhIiIiKkKkKkLlLlLlLlMmMmMmNnNnNnNnOoOoOoOoPpPpRrRrRrRrSsSsSsSsSsTtTtTt"
    u"TtUuUuUuUuUuVvVvWwWwWwWwWwXxXxYyZzZzZzhtwyAaAaAaAaAaAaAaAaAaAaAaAaEeEeEeEeEeEeEeEeIiIiOoOoOoOoOo"
    u"OoOoOoOoOoOoOoUuUuUuUuUuUuUuYyYyYyYyOoDdLlHhTtDdi";
// clang-format on

constexpr int num_letras = 0x1F00;
using Tabla = std::array<char16_t, num_letras>;

constexpr void Pon(Tabla& t, std::u16string_view de, std::u16string_view a) {
    for (size_t i = 0; i < de.size(); ++i) t[de[i]] = a[i];
}

constexpr Tabla Igual() {
    Tabla t{};
    for (int i = 0; i < num_letras; ++i) t[i] = static_cast<char16_t>(i);
    return t;
}

constexpr Tabla tabla_mayusculas = [] {
    Tabla t = Igual();
    for (char16_t c = 'a'; c <= 'z'; ++c) t[c] = c - 32;
    Pon(t, minusculas, mayusculas);
    Pon(t, u"ıſς", u"ISΣ");
    return t;
}();

constexpr Tabla tabla_minusculas = [] {
    Tabla t = Igual();
    for (char16_t c = 'A'; c <= 'Z'; ++c) t[c] = c + 32;
    Pon(t, mayusculas, minusculas);
    Pon(t, u"İẞ", u"iß");
    return t;
}();

constexpr Tabla tabla_sin_acento = [] {
    Tabla t = Igual();
    Pon(t, acentuadas, sin_acento);
    return t;
}();

static_assert(minusculas.size() == mayusculas.size() && acentuadas.size() == sin_acento.size());

char32_t Busca(const Tabla& t, char32_t c) { return c < num_letras ? t[c] : c; }

}  // namespace

char32_t TCodePageHelper::Mayuscula(char32_t c) { return Busca(tabla_mayusculas, c); }
char32_t TCodePageHelper::Minuscula(char32_t c) { return Busca(tabla_minusculas, c); }
char32_t TCodePageHelper::SinAcento(char32_t c) { return Busca(tabla_sin_acento, c); }

const char* TCodePageHelper::Expandida(char32_t c) {
    static constexpr std::pair<char32_t, const char*> pares[] = {
        {U'ß', "ss"}, {U'ẞ', "SS"}, {U'æ', "ae"}, {U'Æ', "AE"}, {U'œ', "oe"},
        {U'Œ', "OE"}, {U'þ', "th"}, {U'Þ', "TH"}, {U'ĳ', "ij"}, {U'Ĳ', "IJ"},
    };
    for (auto [letra, par] : pares)
        if (c == letra) return par;
    return nullptr;
}
