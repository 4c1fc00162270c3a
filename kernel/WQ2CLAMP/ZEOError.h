#pragma once

#include <type_traits>

#include "WQ2CLAMP/ZEOKVXUnknown.h"
#include "ZEOSysTS/ZEOUnicodeString.h"

// An error with a number, a message id, a catalogue and up to three additional texts. It is only thrown by `Throw`, as
// a pointer. One reference is passed on with it: whatever catches or receives the error owns that reference.
class ZEO_KERNEL_API ZEOError : public ZEOKVXUnknown {
 public:
  ZEOError(const ZEOString& messageId, const ZEOString& catalogue);
  ZEOError(int number, const ZEOString& messageId, const ZEOString& catalogue);

  // `file` and `line` show in a debugger's stack where the error comes from.
  [[noreturn]] static void Throw(ZEOError* error, const char* file, int line);

  // Releases an error that is dropped, and sets the pointer to null.
  template <class E>
  static void Flush(E*& error) {
    if (E* dropped = std::exchange(error, nullptr)) dropped->Release();
  }
  // Puts another error into `slot`, and releases the former one. Does nothing if they are the same.
  template <class E>
  static void Replace(E*& slot, std::type_identity_t<E>* error) {
    if (slot == error) return;
    Flush(slot);
    slot = error;
  }

  // Returns the given number, or otherwise the one at the end of the message id, or 0 if there is none.
  int GetId() const { return _id; }
  const ZEOString& GetMsgId() const { return _messageId; }
  const ZEOString& GetMsgCatalog() const { return _catalogue; }

  // What was requested, what is wrong, and what to do about it.
  void SetNLSRequestParams(const ZEOUnicodeString& text) { _request = text; }
  void SetNLSDiagnosticParams(const ZEOUnicodeString& text) { _diagnostic = text; }
  void SetNLSAdviceParams(const ZEOUnicodeString& text) { _advice = text; }
  const ZEOUnicodeString& GetNLSRequestParams() const { return _request; }
  const ZEOUnicodeString& GetNLSDiagnosticParams() const { return _diagnostic; }
  const ZEOUnicodeString& GetNLSAdviceParams() const { return _advice; }

  // Returns the whole message for the user: "request: text diagnostic advice", without missing parts. If the text gives
  // no reason, the one that is known follows it.
  ZEOUnicodeString GetNLSMessage() const;

 protected:
  ~ZEOError() override;

  // Returns what else is known about the reason.
  virtual ZEOUnicodeString GetReason() const { return {}; }

 private:
  int _id;
  ZEOString _messageId;
  ZEOString _catalogue;
  ZEOUnicodeString _request;
  ZEOUnicodeString _diagnostic;
  ZEOUnicodeString _advice;
};

// Returns 0 for null.
ZEO_KERNEL_API unsigned char ZEOKVXIsInterruptError(const ZEOError* error);
// Creates an error that reports an interruption by the user.
ZEO_KERNEL_API ZEOError* ZEOKVXInterruptCreation();

// Throws a fatal error. Called if an object that has to exist is null.
[[noreturn]] ZEO_KERNEL_API void ZEOKVXnull();

// Scope around protected calls to the host. Nothing needs protection here.
class KVXTkCompatCtx {
 public:
  KVXTkCompatCtx() {}
  ~KVXTkCompatCtx() {}
};
