/*
 * Fills a popup menu with items, shows it and picks from it with simulated keys. The menu's window
 * items are made anew for each showing from the items as they then are, and are gone afterwards,
 * so they can be looked at only while the menu is open. Popup therefore queues the look and the
 * keys first and opens the menu last. The choice reaches the test through Listener.
 */
#include "vcl/controls/PopupMenus.h"

#include "support/WithWindows.h"

namespace {

class Menus : public WithWindows {
protected:
    struct Listener : TvclObject {
        void Chosen(TvclObject* sender) { chosen = dynamic_cast<TMenuItem*>(sender); }
        TMenuItem* chosen = nullptr;
    } o;
    TPopupMenu menu;

    TMenuItem* Add(const char* caption, TMenuItem* into = nullptr) {
        auto* item = new TMenuItem(nullptr, caption);
        item->OnClick.AddEvent_RunTime({&Listener::Chosen, &o});
        into ? into->Add(item) : menu.Add(item);
        return item;
    }
    // Shows the menu, looks at it and presses these keys.
    void Popup(
        std::vector<int> keys, const std::function<void()>& look = [] {}) {
        // Copies keys and look, as the lambda runs later, from inside the menu's own event loop.
        Later([=] {
            look();
            for (const int key : keys) wxUIActionSimulator().Char(key), Wait(20);
        });
        const wxPoint p = wxTheApp->GetTopWindow()->GetScreenPosition();
        menu.Popup(p.x + 50, p.y + 50);
    }
};

TEST_F(Menus, ShowTheItemsAsTheyAreNow) {
    TMenuItem *a = Add("a"), *hidden = Add("hidden"), *c = Add("c"), *sub = Add("-");
    TMenuItem *s1 = Add("s1", sub), *s2 = Add("s2", sub), *last = Add("last");
    Add("-");
    hidden->Visible = false;
    c->Checked = true;
    EXPECT_EQ(sub->Count, 2);
    // Numbers start at 10001 and hidden items use one up: a is 10001, hidden would be 10002, c is
    // 10003. The children of sub come before sub itself, 10004 and 10005 before 10006. Two steps
    // down lead to c, as the hidden item isn't there to stop at.
    Popup({WXK_DOWN, WXK_DOWN, WXK_RETURN}, [&] {
        EXPECT_EQ(menu.GetMenuItemCount(), 5u);
        EXPECT_EQ(menu.BuscaItem(10001), a);
        EXPECT_EQ(menu.BuscaItem(10002), nullptr);
        EXPECT_EQ(menu.BuscaItem(10003), c);
        EXPECT_EQ(menu.BuscaItem(10004), s1);
        EXPECT_EQ(menu.BuscaItem(10005), s2);
        EXPECT_TRUE(menu.FindItem(10006)->IsSubMenu());
        EXPECT_EQ(menu.BuscaItem(10007), last);
        EXPECT_TRUE(menu.IsChecked(10003));
        EXPECT_FALSE(menu.FindItem(10001)->IsCheckable());
    });
    EXPECT_EQ(o.chosen, c);
    EXPECT_EQ(menu.GetMenuItemCount(), 0u);

    a->Visible = c->Visible = false;
    // With a and c hidden, the first step down lands on sub; right opens it at s1, and down goes
    // on to s2.
    Popup({WXK_DOWN, WXK_RIGHT, WXK_DOWN, WXK_RETURN}, [&] { EXPECT_EQ(menu.BuscaItem(10001), nullptr); });
    EXPECT_EQ(o.chosen, s2);
}

}  // namespace
