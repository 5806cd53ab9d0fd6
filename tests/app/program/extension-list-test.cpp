/*
 * Registers small extensions and calls the one Extension that ExtensionList combines them into.
 * Some hooks are called for every extension in order, some texts are joined, and an option is
 * offered from the last extension to the first until one takes it. Hooks with a single owner fail
 * when the list is built, but entries of the console's host clash only when the hook is called.
 * The stubs write their letters into a shared string, which a test must clear before it reads the
 * order from it.
 */
#include "app/core/extensions/extension-list.h"

#include <gtest/gtest.h>

#include "app/core/options/old-switches.h"
#include "app/match-mouse.h"
#include "ui/console/console-host.h"

using namespace zq;
using namespace zq::app;

namespace {

// What the extensions of a test were asked, in order.
std::string asked;

// Writes to flags although it refuses, so that a test can tell whether the 7 leaks into the
// caller's value.
bool declines(void*, const char*, const OptionValues&, unsigned& flags) {
  asked += "d";
  flags = 7;
  return false;
}
bool takes(void*, const char*, const OptionValues&, unsigned& flags) {
  asked += "t";
  flags = option_headless;
  return true;
}

// The letter is a template argument because the hooks are lambdas without captures and could not
// carry it otherwise.
template <char name>
void fill(Extension& extension) {
  extension.check_options = [](void*) { asked += name; };
  extension.text = [](void*, ExtensionText kind) {
    // Static, since the hook hands out a pointer to it that must stay valid after the return.
    static constexpr char text[] = {name, 0};
    return kind == ExtensionText::after_usage ? "" : text;
  };
  // Each extension fills a different field, so both are set only if the same entry went through
  // both.
  extension.frontend_entry = [](void*, FrontendEntry& entry) { (name == 'a' ? entry.first : entry.nickname) = "x"; };
}

}  // namespace

TEST(ExtensionList, HearsNothingWithoutExtensions) {
  const ExtensionList list{{}};
  // With nobody to ask, the combined hooks stay null, so a caller can test for them.
  const Extension& combined = list.combined();
  EXPECT_FALSE(combined.take_option || combined.text || combined.frame || combined.release_runtime);
}

TEST(ExtensionList, MakesOneAnswerOfMany) {
  const RegisteredExtension registered[] = {{"first", fill<'a'>}, {"second", fill<'b'>}};
  const ExtensionList list{registered};
  const Extension& all = list.combined();
  asked.clear();
  all.check_options(all.user_data);
  EXPECT_EQ(asked, "ab");
  EXPECT_STREQ(all.text(all.user_data, ExtensionText::usage_second), "ab");
  EXPECT_STREQ(all.text(all.user_data, ExtensionText::r_switch_error), "b") << "the last one is asked first";
  EXPECT_STREQ(all.text(all.user_data, ExtensionText::after_usage), "");
  FrontendEntry entry;
  all.frontend_entry(all.user_data, entry);
  EXPECT_STREQ(entry.first, "x");
  EXPECT_STREQ(entry.nickname, "x");
}

TEST(ExtensionList, AnOptionIsTakenOnce) {
  const RegisteredExtension registered[] = {{"1", [](Extension& e) { e.take_option = takes; }},
                                            {"2", [](Extension& e) { e.take_option = takes; }},
                                            {"3", [](Extension& e) { e.take_option = declines; }}};
  const ExtensionList list{registered};
  const Extension& all = list.combined();
  asked.clear();
  unsigned flags = 0;
  EXPECT_TRUE(all.take_option(all.user_data, "--x", {}, flags));
  // The third extension is asked first and declines, the second takes the option, and the first is
  // not asked at all: otherwise this would read "dtt".
  EXPECT_EQ(asked, "dt");
  EXPECT_EQ(flags, option_headless);

  // Just the extension that declines. Its 7 must not reach flags.
  const ExtensionList unwilling{std::span{registered}.last(1)};
  flags = 0;
  EXPECT_FALSE(unwilling.combined().take_option(unwilling.combined().user_data, "--x", {}, flags));
  EXPECT_EQ(flags, 0u);
}

TEST(ExtensionList, SomeHooksHaveOneOwner) {
  // The return type is spelled out because a bare nullptr would give the lambda another type than
  // the hook has.
  const auto fills = [](Extension& e) { e.frontend_game = [](void*) -> World* { return nullptr; }; };
  const RegisteredExtension registered[] = {{"one", fills}, {"two", fills}};
  try {
    const ExtensionList list{registered};
    FAIL() << "two extensions may not own the front end's game";
  } catch (const std::runtime_error& error) {
    EXPECT_STREQ(error.what(),
                 "the extensions one and two both fill frontend_game, which one extension at most may fill");
  }
}

TEST_F(MatchMouse, AnEntryOfTheConsolesHostHasOneOwner) {
  using ui::console::ConsoleHost;
  const auto one = [](Extension& e) { e.console_host = [](void*, Runtime&, ConsoleHost& h) { h.ready_user = &h; }; };
  const auto other = [](Extension& e) { e.console_host = [](void*, Runtime& r, ConsoleHost& h) { h.user = &r; }; };
  const auto rival = [](Extension& e) {
    e.console_host = [](void*, Runtime& r, ConsoleHost& h) { h.ready_user = &r; };
  };
  const RegisteredExtension registered[] = {{"one", one}, {"other", other}, {"rival", rival}};
  // Builds the list from the first few extensions and answers the error of one call. Two of them
  // set different entries and get along; the third sets ready_user, which the first has set
  // already.
  const auto failure = [&](std::size_t count) -> std::string {
    const ExtensionList list{std::span{registered}.first(count)};
    ConsoleHost host;
    HookError error;
    call_hook(list.combined(), &Extension::console_host, error, *runtime, host);
    return error.message;
  };
  EXPECT_EQ(failure(2), "");
  EXPECT_EQ(failure(3),
            "the extensions one and rival both set extension_context of the console's host, which one extension at "
            "most may set");
}
