#pragma once

#include <type_traits>

#include "WQ2CLAMP/ZEOKVXUnknown.h"
#include "ZEOSysTS/ZEOUnicodeString.h"

// An error with number, message id, catalogue and up to three added texts. It is thrown by pointer, through Throw only;
// one reference travels with it, and whoever catches or receives it owns that reference.
class ZEO_KERNEL_API ZEOError : public ZEOKVXUnknown {
 public:
  ZEOError(const ZEOString& messageId, const ZEOString& catalogue);
  ZEOError(int number, const ZEOString& messageId, const ZEOString& catalogue);

  // File and line show the reader of a debugger's stack where the error came from.
  [[noreturn]] static void Throw(ZEOError* error, const char* file, int line);

  // Releases a dropped error and sets the pointer to null.
  template <class E>
  static void Flush(E*& error) {
    if (E* dropped = std::exchange(error, nullptr)) dropped->Release();
  }
  // Puts another error into a slot; what the slot held is flushed. The same error again changes nothing.
  template <class E>
  static void Replace(E*& slot, std::type_identity_t<E>* error) {
    if (slot == error) return;
    Flush(slot);
    slot = error;
  }

  // The given number, else the one that ends the message id, else 0.
  int GetId() const { return _id; }
  const ZEOString& GetMsgId() const { return _messageId; }
  const ZEOString& GetMsgCatalog() const { return _catalogue; }

  // What was asked for, what is wrong, and what to do about it.
  void SetNLSRequestParams(const ZEOUnicodeString& text) { _request = text; }
  void SetNLSDiagnosticParams(const ZEOUnicodeString& text) { _diagnostic = text; }
  void SetNLSAdviceParams(const ZEOUnicodeString& text) { _advice = text; }
  const ZEOUnicodeString& GetNLSRequestParams() const { return _request; }
  const ZEOUnicodeString& GetNLSDiagnosticParams() const { return _diagnostic; }
  const ZEOUnicodeString& GetNLSAdviceParams() const { return _advice; }

  // The whole message for the user: "request: text diagnostic advice", without the missing ones. Where the text doesn't
  // tell why, the reason follows it.
  ZEOUnicodeString GetNLSMessage() const;

 protected:
  ~ZEOError() override;

  // What is known of the reason beside the message.
  virtual ZEOUnicodeString GetReason() const { return {}; }

 private:
  int _id;
  ZEOString _messageId;
  ZEOString _catalogue;
  ZEOUnicodeString _request;
  ZEOUnicodeString _diagnostic;
  ZEOUnicodeString _advice;
};

// Null gives no.
ZEO_KERNEL_API unsigned char ZEOKVXIsInterruptError(const ZEOError* error);
// A new error that tells of an interruption by the user.
ZEO_KERNEL_API ZEOError* ZEOKVXInterruptCreation();

// The fatal null-state trap: throws when an object that must exist is null.
[[noreturn]] ZEO_KERNEL_API void ZEOKVXnull();

// Scope around protected calls into the host. Nothing needs protection here.
class KVXTkCompatCtx {
 public:
  KVXTkCompatCtx() {}
  ~KVXTkCompatCtx() {}
};
