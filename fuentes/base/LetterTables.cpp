/*
 * Answers the upper case, lower case or accentless form of a letter with one look-up. Pairs of
 * strings tell what becomes what: a letter in one turns into the letter at the same place in the
 * other. Three tables are made from them at compile time, each starting with every letter standing
 * for itself, so that unlisted ones stay. Expanded is apart from these, for letters that are
 * written as two.
 */
#include <array>
#include <string_view>
#include <utility>

#include "base/TCodePageHelper.h"

// The letters of Latin, Greek and Cyrillic, each below its counterpart.

namespace {

// Formatting would break these lines anew each time.
// clang-format off
constexpr std::u16string_view kLower =
    u"àáâãäåæçèéêëìíîïðñòóôõöøùúûüýþÿāăąćĉċčďđēĕėęěĝğġģĥħĩīĭįĳĵķĺļľŀłńņňŋōŏőœŕŗřśŝşšţťŧũūŭůűųŵŷźżžƀƃƅƈ"
    u"ƌƒƕƙƚƞơƣƥƨƭưƴƶƹƽƿǆǉǌǎǐǒǔǖǘǚǜǝǟǡǣǥǧǩǫǭǯǳǵǹǻǽǿȁȃȅȇȉȋȍȏȑȓȕȗșțȝȟȣȥȧȩȫȭȯȱȳȼɂɇɉɋɍɏͱͳͷͻͼͽάέήίαβγδεζηθικ"
    u"λμνξοπρστυφχψωϊϋόύώϗϙϛϝϟϡϣϥϧϩϫϭϯϲϳϸϻабвгдежзийклмнопрстуфхцчшщъыьэюяѐёђѓєѕіїјљњћќѝўџѡѣѥѧѩѫѭѯѱѳѵѷ"
    u"ѹѻѽѿҁҋҍҏґғҕҗҙқҝҟҡңҥҧҩҫҭүұҳҵҷҹһҽҿӂӄӆӈӊӌӎӏӑӓӕӗәӛӝӟӡӣӥӧөӫӭӯӱӳӵӷӹӻӽӿḁḃḅḇḉḋḍḏḑḓḕḗḙḛḝḟḡḣḥḧḩḫḭḯḱḳḵḷḹḻḽḿ"
    u"ṁṃṅṇṉṋṍṏṑṓṕṗṙṛṝṟṡṣṥṧṩṫṭṯṱṳṵṷṹṻṽṿẁẃẅẇẉẋẍẏẑẓẕạảấầẩẫậắằẳẵặẹẻẽếềểễệỉịọỏốồổỗộớờởỡợụủứừửữựỳỵỷỹỻỽỿ";
// Set pairs this with kLower by place, in both directions, so a letter added here needs its
// partner at the same place there.
constexpr std::u16string_view kUpper =
    u"ÀÁÂÃÄÅÆÇÈÉÊËÌÍÎÏÐÑÒÓÔÕÖØÙÚÛÜÝÞŸĀĂĄĆĈĊČĎĐĒĔĖĘĚĜĞĠĢĤĦĨĪĬĮĲĴĶĹĻĽĿŁŃŅŇŊŌŎŐŒŔŖŘŚŜŞŠŢŤŦŨŪŬŮŰŲŴŶŹŻŽɃƂƄƇ"
    u"ƋƑǶƘȽȠƠƢƤƧƬƯƳƵƸƼǷǄǇǊǍǏǑǓǕǗǙǛƎǞǠǢǤǦǨǪǬǮǱǴǸǺǼǾȀȂȄȆȈȊȌȎȐȒȔȖȘȚȜȞȢȤȦȨȪȬȮȰȲȻɁɆɈɊɌɎͰͲͶϽϾϿΆΈΉΊΑΒΓΔΕΖΗΘΙΚ"
    u"ΛΜΝΞΟΠΡΣΤΥΦΧΨΩΪΫΌΎΏϏϘϚϜϞϠϢϤϦϨϪϬϮϹͿϷϺАБВГДЕЖЗИЙКЛМНОПРСТУФХЦЧШЩЪЫЬЭЮЯЀЁЂЃЄЅІЇЈЉЊЋЌЍЎЏѠѢѤѦѨѪѬѮѰ"
    u"Ѳ"
    u"Ѵ"
    u"Ѷ"
    u"ѸѺѼѾҀҊҌҎҐҒҔҖҘҚҜҞҠҢҤҦҨҪҬҮҰҲҴҶҸҺҼҾӁӃӅӇӉӋӍӀӐӒӔӖӘӚӜӞӠӢӤӦӨӪӬӮӰӲӴӶӸӺӼӾḀḂḄḆḈḊḌḎḐḒḔḖḘḚḜḞḠḢḤḦḨḪḬḮḰḲḴḶḸḺḼḾ"
    u"ṀṂṄṆṈṊṌṎṐṒṔṖṘṚṜṞṠṢṤṦṨṪṬṮṰṲṴṶṸṺṼṾẀẂẄẆẈẊẌẎẐẒẔẠẢẤẦẨẪẬẮẰẲẴẶẸẺẼẾỀỂỄỆỈỊỌỎỐỒỔỖỘỚỜỞỠỢỤỦỨỪỬỮỰỲỴỶỸỺỼỾ";
// Holds both cases, so one table serves for them. The end has letters with a stroke and the like,
// which also get a plain one: 'Ł' becomes 'L'.
constexpr std::u16string_view kAccented =
    u"ÀÁÂÃÄÅÇÈÉÊËÌÍÎÏÑÒÓÔÕÖÙÚÛÜÝàáâãäåçèéêëìíîïñòóôõöùúûüýÿĀāĂăĄąĆćĈĉĊċČčĎďĒēĔĕĖėĘęĚěĜĝĞğĠġĢģĤĥĨĩĪīĬĭĮ"
    u"įİĴĵĶķĹĺĻļĽľŃńŅņŇňŌōŎŏŐőŔŕŖŗŘřŚśŜŝŞşŠšŢţŤťŨũŪūŬŭŮůŰűŲųŴŵŶŷŸŹźŻżŽžƠơƯưǍǎǏǐǑǒǓǔǕǖǗǘǙǚǛǜǞǟǠǡǦǧǨǩǪǫǬ"
    u"ǭǰǴǵǸǹǺǻǾǿȀȁȂȃȄȅȆȇȈȉȊȋȌȍȎȏȐȑȒȓȔȕȖȗȘșȚțȞȟȦȧȨȩȪȫȬȭȮȯȰȱȲȳΆΈΉΊΌΎΏΐΪΫάέήίΰϊϋόύώЀЁЍѐёѝḀḁḂḃḄḅḆḇḈḉḊḋḌḍḎḏ"
    u"ḐḑḒḓḔḕḖḗḘḙḚḛḜḝḞḟḠḡḢḣḤḥḦḧḨḩḪḫḬḭḮḯḰḱḲḳḴḵḶḷḸḹḺḻḼḽḾḿṀṁṂṃṄṅṆṇṈṉṊṋṌṍṎṏṐṑṒṓṔṕṖṗṘṙṚṛṜṝṞṟṠṡṢṣṤṥṦṧṨṩṪṫṬṭṮṯ"
    u"ṰṱṲṳṴṵṶṷṸṹṺṻṼṽṾṿẀẁẂẃẄẅẆẇẈẉẊẋẌẍẎẏẐẑẒẓẔẕẖẗẘẙẠạẢảẤấẦầẨẩẪẫẬậẮắẰằẲẳẴẵẶặẸẹẺẻẼẽẾếỀềỂểỄễỆệỈỉỊịỌọỎỏỐốỒồỔổ"
    u"ỖỗỘộỚớỜờỞởỠỡỢợỤụỦủỨứỪừỬửỮữỰựỲỳỴỵỶỷỸỹØøĐđŁłĦħŦŧÐðı";
constexpr std::u16string_view kWithoutAccent =
    u"AAAAAACEEEEIIIINOOOOOUUUUYaaaaaaceeeeiiiinooooouuuuyyAaAaAaCcCcCcCcDdEeEeEeEeEeGgGgGgGgHhIiIiIiI"
    u"iIJjKkLlLlLlNnNnNnOoOoOoRrRrRrSsSsSsSsTtTtUuUuUuUuUuUuWwYyYZzZzZzOoUuAaIiOoUuUuUuUuUuAaAaGgKkOoO"
    u"ojGgNnAaOoAaAaEeEeIiIiOoOoRrRrUuUuSsTtHhAaEeOoOoOoOoYyΑΕΗΙΟΥΩιΙΥαεηιυιυουωЕЕИееиAaBbBbBbCcDdDdDd"
    u"DdDdEeEeEeEeEeFfGgHhHhHhHhHhIiIiKkKkKkLlLlLlLlMmMmMmNnNnNnNnOoOoOoOoPpPpRrRrRrRrSsSsSsSsSsTtTtTt"
    u"TtUuUuUuUuUuVvVvWwWwWwWwWwXxXxYyZzZzZzhtwyAaAaAaAaAaAaAaAaAaAaAaAaEeEeEeEeEeEeEeEeIiIiOoOoOoOoOo"
    u"OoOoOoOoOoOoOoUuUuUuUuUuUuUuYyYyYyYyOoDdLlHhTtDdi";
// clang-format on

constexpr int kNumLetters = 0x1F00;
using Table = std::array<char16_t, kNumLetters>;

// A later call replaces what an earlier one set. Each letter in `from` must be below kNumLetters,
// or the tables don't compile.
constexpr void Set(Table& t, std::u16string_view from, std::u16string_view to) {
    for (size_t i = 0; i < from.size(); ++i) t[from[i]] = to[i];
}

constexpr Table Equals() {
    Table t{};
    for (int i = 0; i < kNumLetters; ++i) t[i] = static_cast<char16_t>(i);
    return t;
}

constexpr Table kUpperTable = [] {
    Table t = Equals();
    // The strings above leave out plain ASCII, whose cases lie 32 apart.
    for (char16_t c = 'a'; c <= 'z'; ++c) t[c] = c - 32;
    Set(t, kLower, kUpper);
    // These go one way only: 'ς' becomes 'Σ', but 'Σ' becomes 'σ'. In kLower and kUpper they would
    // also change what the capitals turn into.
    Set(t, u"ıſς", u"ISΣ");
    return t;
}();

constexpr Table kLowerTable = [] {
    Table t = Equals();
    for (char16_t c = 'A'; c <= 'Z'; ++c) t[c] = c + 32;
    Set(t, kUpper, kLower);
    // One way again: 'ẞ' becomes 'ß', while 'ß' has no capital in kUpperTable and stays.
    Set(t, u"İẞ", u"iß");
    return t;
}();

constexpr Table kWithoutAccentTable = [] {
    Table t = Equals();
    Set(t, kAccented, kWithoutAccent);
    return t;
}();

// This finds a forgotten partner, but not two letters that changed places.
static_assert(kLower.size() == kUpper.size() && kAccented.size() == kWithoutAccent.size());

// What lies beyond the table, such as an emoji, comes back unchanged.
char32_t LookUp(const Table& t, char32_t c) { return c < kNumLetters ? t[c] : c; }

}  // namespace

char32_t TCodePageHelper::Upper(char32_t c) { return LookUp(kUpperTable, c); }
char32_t TCodePageHelper::Lower(char32_t c) { return LookUp(kLowerTable, c); }
char32_t TCodePageHelper::WithoutAccent(char32_t c) { return LookUp(kWithoutAccentTable, c); }

const char* TCodePageHelper::Expanded(char32_t c) {
    static constexpr std::pair<char32_t, const char*> kPairs[] = {
        {U'ß', "ss"}, {U'ẞ', "SS"}, {U'æ', "ae"}, {U'Æ', "AE"}, {U'œ', "oe"},
        {U'Œ', "OE"}, {U'þ', "th"}, {U'Þ', "TH"}, {U'ĳ', "ij"}, {U'Ĳ', "IJ"},
    };
    // ExpandeEnyesStrassenEtc copies exactly two characters of a partner, so each must have two.
    for (auto [letter, partner] : kPairs)
        if (c == letter) return partner;
    return nullptr;
}
