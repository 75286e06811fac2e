/*
 * Checks the name tree's stored bytes, its answers to prefix searches and how it meets its limits.
 * The tests build a tree, or write its bytes by hand, and Search reads them back through
 * IndexBytes. Serialize and the search must be given the same position, because the stored root
 * position is absolute.
 */
#include <random>

#include "Searches.h"
#include "geocoding/index/IndexBytes.h"
#include "geocoding/index/TernarySearchTree.h"

namespace {

constexpr int kUtf8 = 65001, kPosition = 100;

SearchData Search(const std::string& tree, std::string_view text, int limit, bool packed = true,
                  TreeIdx values = POIIdx) {
    IndexBytes bytes(tree, kPosition);
    SearchData search(values, packed, limit, kUtf8);
    search.prefixSearch(bytes, kPosition, text);
    return search;
}

TEST(NameTree, HasTheStoredForm) {
    using namespace std::string_literals;
    TernarySearchTree tree(AreaIdx);
    EXPECT_EQ(tree.Serialize(kPosition, true), "\xFF\xFF\xFF\xFF");
    tree.add("A", "B", 3);
    // 0x68 is 104, the root's position: kPosition plus these four bytes. Bit 0 of the number
    // behind a letter says that the next letter follows. The zero letter ends the key, then come
    // the count 1 and the value 3, packed into three bytes as 6. The s suffix keeps the zeros, at
    // which a plain literal would end.
    EXPECT_EQ(tree.Serialize(kPosition, true),
              "\x68\0\0\0"
              "A\1"
              "B\1"
              "\0\0"
              "\1\0\6\0\0"s);
    // 0x6B is 13 * 8 + 3: the distance 13, bit 1 for the lower child and bit 0 as before.
    // Unpacked, a value takes four bytes and 3 stays 3.
    tree.add("", "C", 1);
    // "C" has a lower child, 13 bytes behind the root.
    EXPECT_EQ(tree.Serialize(kPosition, false),
              "\x68\0\0\0"
              "C\x6B\0\0\0"
              "\0\0"
              "\1\0\1\0\0\0"
              "A\1"
              "B\1"
              "\0\0"
              "\1\0\3\0\0\0"s);
}

TEST(NameTree, FindsWhatASortedListFinds) {
    // Some letters share their first bytes, so the tree has to branch inside a letter: 東 is E6 9D
    // B1 and 杲 is E6 9D B2.
    const Texts letters{" ", "A", "B", "É", "Б", "В", "Я", "Δ", "Ω", "א", "ב", "東", "杲", "𐐀"};
    std::mt19937 random(1);
    const auto word = [&](int length) {
        std::string text;
        while (length--) text += letters[random() % letters.size()];
        return text;
    };
    std::map<std::string, std::vector<int>> keys;
    TernarySearchTree tree(POIIdx);
    for (int value = 0; value < 3000; value++) {
        const std::string key = word(1 + random() % 4);
        keys[key].push_back(value * 1000);
        tree.add("", key, value * 1000);
    }
    for (const bool packed : {true, false}) {
        const std::string stored = tree.Serialize(kPosition, packed);
        for (int round = 0; round < 100; round++) {
            // Every fourth round types nothing, which must find all keys.
            const std::string typed = word(round % 4);
            std::map<std::string, std::vector<int>> expected, found;
            std::string following;
            for (auto key = keys.lower_bound(typed); key != keys.end() && key->first.starts_with(typed);
                 ++key)
                expected.insert(*key);
            for (const std::string& letter : letters)
                if (const auto key = keys.lower_bound(typed + letter);
                    key != keys.end() && key->first.starts_with(typed + letter))
                    following += letter;
            const SearchData all = Search(stored, typed, INT_MAX, packed),
                             few = Search(stored, typed, 1, packed);
            for (const auto* items : {&all.exact, &all.results})
                for (const TstItem& item : *items) found[item.key] = item.entries;
            EXPECT_EQ(found, expected) << typed;
            // The limit of 1 holds for the longer keys alone: an exact match comes on top, and
            // next still names every letter that can follow.
            EXPECT_EQ(few.exact.size(), keys.count(typed));
            EXPECT_EQ(few.results.size(), std::min<size_t>(1, all.results.size()));
            EXPECT_EQ(few.next.Text().strlen(), std::ssize(following)) << typed;
            for (const std::string& letter : letters)
                EXPECT_EQ(few.next.Text().strstr(letter.c_str()) >= 0,
                          following.find(letter) != following.npos);
        }
    }
}

TEST(NameTree, CutsAKeyWithTooManyEntries) {
    const Warnings warnings;
    TernarySearchTree tree(POIIdx);
    for (int i = 0; i < 20000; i++) tree.add("2A05", "BAR", i);
    // The question marks match the 0 and the 5. Of the 20000 entries 16383 are counted and 100
    // listed.
    const SearchData search = Search(tree.Serialize(kPosition, true), "2A??B", 5);
    EXPECT_THAT(warnings, ElementsAre(HasSubstr("20000")));
    EXPECT_EQ(search.total, 16383);
    EXPECT_EQ(search.results.at(0).entries.size(), 100u);
}

TEST(NameTree, RefusesAChildThatIsNotBehindItsParent) {
    using namespace std::string_literals;
    // 2 is bit 1 with a distance of 0, so the lower child would be the node itself.
    EXPECT_THROW(Search("\x68\0\0\0"
                        "C\2\0\0\0"s,
                        "", 5),
                 addressindex::Damage);
}

}  // namespace
